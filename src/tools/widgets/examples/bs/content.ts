/*
 * Describes one screen of texts, buttons, alerts, a progress bar and panels as plain data. The
 * small helpers build the parts that come more than once, and `screenOf` makes the screen from the
 * container. There are no `answers`, so the clicks that its buttons report have no reply laid down
 * here.
 */
import type { Example } from '../../example.ts';
import { screenOf, type Part } from '../screen-of.ts';

/**
 * `look` is spread last, so it can add to the defaults or replace them.
 */
const text = (innerText: string, look: object = {}): Part => ({ c: 'BSText', innerText, ...look });
const button = (innerText: string, look: object = {}): Part => ({ c: 'BSButton', innerText, ...look });
const section = (type: string, innerText: string): Part => ({ c: 'BSPanelSection', type, innerText });
/**
 * The children come after `look`, so a panel has exactly these two sections, whatever is passed.
 */
const panel = (look: object, heading: string, body: string): Part => ({
  c: 'BSPanel',
  ...look,
  children: [section('heading', heading), section('body', body)],
});

/**
 * Variants stand close together for comparison: alerts with and without a type, and collapsible
 * panels with and without `collapsed`.
 */
export const bsContent: Example = {
  family: 'bs',
  elements: [
    screenOf({
      c: 'BSContainer',
      children: [
        text('Rides', { tag: 'h2' }),
        text('Every Sunday', { tag: 'p', txtStyle: 'text-muted', tooltip: 'At nine' }),
        {
          c: 'BSGroup',
          type: 'tb',
          children: [
            button('Join', { btnstyle: 'primary', height: 'lg', events: ['onClick'] }),
            button('Leave', { disabled: true, events: ['onClick'] }),
            button('Remind me', { btnstyle: 'info', toggleable: true }),
            { c: 'BSButton', children: [{ c: 'BSIcon', icon: 'star' }] },
          ],
        },
        {
          c: 'BSAlert',
          dismissible: true,
          innerText: 'The ride has moved.',
          style: { margin: '12px 0' },
        },
        { c: 'BSAlert', type: 'danger', innerText: 'The ride is cancelled.' },
        { c: 'BSProgress', value: 40, hasLabel: true, type: 'success', striped: true, active: true },
        panel({ type: 'primary' }, 'Route', 'Over the hills.'),
        {
          c: 'BSGroup',
          type: 'panel',
          children: [
            panel({ collapsible: true }, 'Where', 'At the bridge.'),
            panel({ collapsible: true, collapsed: true }, 'When', 'At nine.'),
          ],
        },
        { c: 'BSWell', height: 'well-sm', innerText: 'Bring water.' },
      ],
    }),
  ],
};
