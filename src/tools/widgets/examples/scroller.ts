/*
 * Builds an example page around a pull-to-refresh list of forty rows, plus a button. Clicking the
 * button is answered with a scroll to row30, while pulling the list is answered by inserting a row
 * before row0 and then hiding the pull template. Both answers find their targets by the ids given
 * to the list and its rows.
 */
import { wrapperRequirements } from '../../../shared/widgets/wrappers/requirements.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import type { Example } from '../example.ts';
import { ionPage, type Part } from './screen-of.ts';

/**
 * The target is fixed to the container's id below, so the two must change together.
 */
const ask = (id: string, ...params: unknown[]): UiCommand => ({ obj: 'list', id, cnt: { params } });
const header = (className: string, innerText: string): Part => ({
  c: 'Container',
  className,
  innerText,
  style: { width: '100%', padding: '20px 0', textAlign: 'center', background: '#eee' },
});
/**
 * Array.from counts from 0, so the ids run from row0 to row39; the ids used in the answers have to
 * stay within that range.
 */
const row = (id: string, innerText: string): Part => ({
  c: 'Container',
  id,
  innerText,
  events: ['onClick'],
  style: { padding: '12px 16px', borderBottom: '1px solid #ddd' },
});

/** A list that is pulled down for more, with a header above it. */
export const scroller: Example = {
  requirements: wrapperRequirements.ScrollContainer,
  elements: [
    ionPage(
      'Scroller',
      [],
      [
        {
          c: 'ScrollContainer',
          id: 'list',
          showScrollbar: true,
          style: { height: '100%' },
          events: ['onPullRefresh'],
          children: [
            header('pulltemplate', 'Loading'),
            header('revealtemplate', 'Above the list'),
            ...Array.from({ length: 40 }, (_, at) => row(`row${at}`, `Row ${at}`)),
          ],
        },
      ],
      [{ c: 'IonButton', id: 'down', label: 'To row 30', events: ['onClick'] }],
    ),
  ],
  answers: {
    down: [ask('scrollTo', 'row30')],
    'list onPullRefresh': [
      { obj: 'list', id: 'insertBefore', cnt: { child: row('new', 'New row') as never, sib: 'row0' } },
      ask('hidePullTemplate'),
    ],
  },
};
