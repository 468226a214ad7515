import type { ElementConfig } from '../../../shared/wire/element-config.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import { callRequirements } from '../../../shared/widgets/requirements.ts';
import type { Example } from '../example.ts';

const box = (id: string, ...children: ElementConfig[]): ElementConfig => ({
  id,
  c: 'Container',
  s: { padding: '16px' },
  children,
});
const button = (id: string, innerText: string): ElementConfig => ({
  id,
  c: 'Button',
  className: 'button button-small',
  innerText,
  events: ['onClick'],
});
const call = (obj: string, id: string, cnt: unknown): UiCommand[] => [{ obj, id, cnt }];

const entries = [
  { caption: 'Edit', image: 'svg:icon-listsorter' },
  { caption: 'Duplicate', detail: 'With its participants', image: 'svg:icon-caret-dropdown' },
  { caption: 'Participants', hlpos: 0, hllen: 5 },
];

/** Two panels, a menu, a field that shows its error beside it, and the banner that leads to a store. */
export const panels: Example = {
  elements: [
    {
      id: 'banner',
      c: 'AppBanner',
      force: 'ios',
      itunesAppId: '123',
      title: 'Club',
      author: 'Rides and more',
    },
    {
      id: 'split',
      c: 'SplitView',
      leftWidth: '200px',
      children: [
        box('left', { id: 'left-text', c: 'Span', innerText: 'The left panel' }),
        box('right', button('panel', 'Left panel'), button('open', 'Menu'), {
          id: 'field',
          c: 'Input',
          value: 'anna',
          usePopupError: true,
          errorText: 'Somebody has this name',
          s: { display: 'block', margin: '24px 0' },
        }),
      ],
    },
    {
      id: 'menu',
      c: 'MenuList',
      whisker: true,
      children: entries.map((entry, at) => ({ id: `entry${at}`, c: 'MenuItem', ...entry })),
    },
  ],
  answers: { panel: call('split', 'showLeftPanel', true), open: call('menu', 'show', 'open') },
};

/** The pictures of a call; only a host can connect two of them. */
export const videoCall: Example = {
  requirements: callRequirements,
  elements: [
    {
      id: 'call',
      c: 'WebRTC',
      localVideo: { width: '30%', position: 'left top' },
      events: ['onChange', 'onError'],
      s: { width: '320px', height: '240px', margin: '16px', background: '#222' },
    },
    box('below', button('start', 'Call')),
  ],
  answers: { start: call('call', 'startCall', undefined) },
};
