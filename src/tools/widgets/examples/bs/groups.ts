/*
 * Describes one screen of groups as plain data: buttons, an input with addons, a list, a media
 * item and a dialog. The helpers build the nested parts. The dialog works through `answers`, whose
 * keys are the ids of the buttons that are clicked, so an id and its key have to change together.
 */
import type { Example } from '../../example.ts';
import { screenOf, type Part } from '../screen-of.ts';

/**
 * The children come as further arguments and are set after `look`, which therefore cannot replace
 * them. An empty `type` is passed for a plain row or column of buttons.
 */
const group = (type: string, look: object, ...children: Part[]): Part => ({
  c: 'BSGroup',
  type,
  ...look,
  children,
});
const text = (innerText: string, look: object = {}): Part => ({ c: 'BSText', innerText, ...look });
const button = (innerText: string, look: object = {}): Part => ({ c: 'BSButton', innerText, ...look });
/**
 * Five groups are made from these names, each with new button objects, so only the names are
 * shared.
 */
const days = ['Sat', 'Sun', 'Mon'];
/**
 * One object serves several groups; a change to it would show in all of them.
 */
const gap = { marginTop: '12px', marginBottom: '12px' };

/**
 * The image lies in the address itself, so nothing has to be fetched. `%23` stands for `#`, which
 * would otherwise begin the fragment and cut the picture off.
 */
const photo =
  'data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" width="64" height="64"%3E%3Crect width="64" height="64" fill="%23468"/%3E%3C/svg%3E';

/**
 * A click on `open` is answered with `visible: true` for the element `modal`, and one on `hide`
 * with `visible: false`. `ask` brings up a question instead and leaves the dialog's visibility
 * alone.
 */
export const bsGroups: Example = {
  family: 'bs',
  elements: [
    screenOf({
      c: 'BSContainer',
      children: [
        group(
          'tb',
          { s: gap },
          group('', {}, ...days.map((day) => button(day))),
          group('btn-radio', { name: 'day', height: 'sm' }, ...days.map((day) => button(day))),
          group('btn-check', {}, ...days.map((day) => button(day, { active: day === 'Sun' }))),
        ),
        group('', { justified: true, s: gap }, ...days.map((day) => button(day))),
        group('', { vertical: true, height: 'xs' }, ...days.map((day) => button(day))),
        group(
          'input',
          { s: gap },
          { c: 'BSAddon', innerText: 'km' },
          { c: 'Input', className: 'form-control', value: '42' },
          { c: 'BSAddon', children: [button('Go', { btnstyle: 'primary' })] },
        ),
        group(
          'list',
          {},
          { c: 'BSListItem', active: true, innerText: 'Sunday ride', events: ['onClick'] },
          {
            c: 'BSListItem',
            itemStyle: 'success',
            children: [text('Night ride', { tag: 'h4' }), text('Bring a lamp', { tag: 'p' })],
          },
          { c: 'BSListItem', disabled: true, innerText: 'Cancelled ride', events: ['onClick'] },
        ),
        group(
          'mediaitem',
          { s: gap },
          { c: 'BSMediaObject', src: photo, valign: 'middle' },
          group('mediabody', {}, text('Anna', { tag: 'h4' }), text('Rides every week')),
        ),
        button('Dialog', { id: 'open', events: ['onClick'] }),
        {
          c: 'BSModal',
          id: 'modal',
          closeButton: true,
          width: 'sm',
          children: [
            group('modalheader', {}, text('Sunday ride', { tag: 'h4', className: 'modal-title' })),
            group('modalbody', {}, text('Do you come?'), {
              c: 'Input',
              className: 'form-control',
              usePopupError: true,
              errorText: 'Say yes',
            }),
            group(
              'modalfooter',
              {},
              button('Ask', { id: 'ask', events: ['onClick'] }),
              button('Hide', { id: 'hide', events: ['onClick'] }),
            ),
          ],
        },
      ],
    }),
  ],
  answers: {
    open: [{ obj: 'modal', id: 'updateElement', cnt: { visible: true } }],
    hide: [{ obj: 'modal', id: 'updateElement', cnt: { visible: false } }],
    ask: [{ id: 'confirm', cnt: { txt: 'Really?', cbId: 'ask' } }],
  },
};
