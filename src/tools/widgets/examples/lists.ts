/*
 * Shows list rows in many forms, from a bare label to rows with pictures, badges and commands
 * uncovered by sliding. The helpers nest: `item` makes a row, `divider` builds on `item`, and
 * `swipe` goes into a row beside its label. The plain and the sliding rows share the first list,
 * followed by two rows whose clicks are answered with commands. Those commands find their targets
 * by id, the list itself and the swipe called one.
 */
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import type { Example } from '../example.ts';
import { ionPage, type Part } from './screen-of.ts';

/**
 * The markup has to be encoded because its colours contain #, which would otherwise end the data
 * and start a fragment.
 */
const picture = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="80" height="80"><rect width="80" height="80" fill="#8bc"/><path d="M0 80L30 25 50 55 62 40 80 80z" fill="#485"/></svg>',
)}`;
/**
 * A paragraph unless another type is given; the two-line rows use h2 for their first line.
 */
const text = (innerText: string, type = 'p', more: object = {}): Part => ({
  c: 'IonText',
  type,
  innerText,
  ...more,
});
const label = (innerText: string, more: object = {}): Part => ({ c: 'IonLabel', innerText, ...more });
/**
 * A label that holds further texts as children, for rows of more than one line, where `label`
 * takes a single string.
 */
const lines = (...children: Part[]): Part => ({ c: 'IonLabel', children });
const icon = (name: string, more: object = {}): Part => ({ c: 'IonIcon', icon: name, ...more });
/**
 * The children come after the spread, so `more` can set type or events but cannot replace the
 * content.
 */
const item = (children: Part[], more: object = {}): Part => ({ c: 'IonItem', ...more, children });
/**
 * Here `more` comes after the type, so it can add a colour and could even override the type.
 */
const divider = (name: string, more: object = {}): Part => item([label(name)], { type: 'divider', ...more });

/**
 * Clicks are requested just where a row should respond. Two rows differ in the arrow: a button
 * drops it with detail none, and a plain row gains it with detail push.
 */
const rows: Part[] = [
  item([label('Rows')], { type: 'header' }),
  item([label('A label')]),
  item([label('With a note'), { c: 'IonNote', innerText: '12 km' }]),
  item([icon('pin'), label('Icons on both sides'), icon('camera', { color: 'danger' })]),
  item([icon('heart', { active: false }), label('An outline and a badge'), { c: 'IonBadge', innerText: 3 }]),
  item(
    [
      { c: 'IonAvatar', src: picture },
      lines(text('Night ride', 'h2'), text('Thursday at 20:30, with lights')),
      { c: 'IonBadge', color: 'secondary', innerText: 'open' },
    ],
    { events: ['onClick'] },
  ),
  item([{ c: 'IonThumbnail', src: picture }, lines(text('A square picture', 'h2'), text('And two lines'))]),
  item([label('A long text that takes as many lines as it needs, since the row wraps it.')], {
    wrapText: true,
  }),
  divider('Buttons', { color: 'dark' }),
  item([label('Leads somewhere')], { type: 'button', events: ['onClick'] }),
  item([icon('trash'), label('Without the arrow')], {
    type: 'button',
    detail: 'none',
    events: ['onClick'],
  }),
  item([label('A row with an arrow')], { detail: 'push', events: ['onClick'] }),
];

/**
 * Each command has a text, a value, a style and, in some cases, an icon. The id is passed in
 * `more` and is needed just where an answer addresses the swipe.
 */
const swipe = (commands: object[], more: object = {}): Part => ({
  c: 'IonSwipe',
  commands,
  events: ['onSwipeSelected'],
  ...more,
});
/**
 * Used in several rows, so a variant has to be a copy: the row with a long slide spreads it and
 * replaces the style with "danger default", which leaves the others as they are.
 */
const remove = { n: 'Delete', v: 'delete', s: 'danger', src: 'trash' };
const share = { n: 'Share', v: 'share', s: 'secondary', src: 'share' };
/**
 * A row may hold two swipes, one of them with side set to left. The last row passes an empty list
 * of commands, to show a swipe with nothing to uncover.
 */
const sliding: Part[] = [
  divider('Slide them'),
  item([label('One command'), swipe([remove], { id: 'one' })]),
  item([
    label('On both sides, one by a long slide'),
    swipe([share, { ...remove, s: 'danger default' }]),
    swipe([{ n: 'Read', v: 1, s: 'primary' }], { side: 'left' }),
  ]),
  item([label('Icons only'), swipe([share, remove], { iconPosition: 'only' })]),
  item([label('Nothing to slide to'), swipe([])]),
];

/**
 * With no further arguments `params` is an empty list, as for refreshCompleted.
 */
const call = (obj: string, id: string, ...params: unknown[]): UiCommand => ({ obj, id, cnt: { params } });

/**
 * The refresher of the first list is told that it is done by a command, so the row "New data have
 * come" plays the part of the server. The other row calls show with true on the swipe of the first
 * sliding row. The keys of `answers` are the ids of these two rows.
 */
export const lists: Example = {
  elements: [
    ionPage(
      'Lists',
      [],
      [
        {
          id: 'list',
          c: 'IonList',
          refresher: true,
          children: [
            ...rows,
            ...sliding,
            divider('At the server side'),
            item([label('New data have come')], { id: 'done', type: 'button', events: ['onClick'] }),
            item([label('Uncover the command')], { id: 'uncover', type: 'button', events: ['onClick'] }),
          ],
        },
        { c: 'IonList', inset: true, children: [item([label('Inset')]), item([label('Inset too')])] },
        { c: 'IonList', noLines: true, children: [item([label('No lines')]), item([label('Here too')])] },
      ],
    ),
  ],
  answers: { done: [call('list', 'refreshCompleted')], uncover: [call('one', 'show', true)] },
};
