import type { Waiting } from '../../../shared/coroutine.ts';
import type { Below, Named } from '../../../server/core/ui/definition.ts';
import type { Collection } from '../../../server/documents/collection.ts';
import { Bacheca } from '../../documents/bacheca.ts';
import { CVDB } from '../../documents/registry.ts';
import { memoLook } from '../../rules/memo-look.ts';
import { isStaff } from '../../rules/staff.ts';
import { SwipeElimina, vltTipoNotifica } from '../../values/club-lists.ts';
import type { ClubScreen } from '../screen.ts';
import { deleteOrTell, question } from '../../popups/dialogs.ts';
import { newest } from './newest.ts';
import { columnWidth } from './page.ts';
import { swipeDelete } from './swipe-delete.ts';

/** The notice board. A screen that has it names its handlers `apriMemo`, `scorriMemo` and `componiMemo`. */

export const memoList = {
  class: 'Container',
  name: 'ListContainerMemo',
  style: columnWidth,
  children: [
    {
      class: 'IonList',
      name: 'IonList',
      children: [
        {
          class: 'IonItem',
          name: 'tplBacheca',
          detail: 'none',
          wrapText: true,
          color: 'dark',
          className: 'bg-dark-soft',
          style: { minHeight: '80px' },
          _on: { onClick: 'apriMemo' },
          children: [
            { class: 'IonIcon', name: 'IconaBac', icon: 'thumbs-up' },
            {
              class: 'IonLabel',
              name: 'IonLabel',
              children: [
                { class: 'IonText', name: 'SottotitoloBac', type: 'h3' },
                { class: 'IonText', name: 'Text', type: 'p' },
              ],
            },
            { ...swipeDelete, name: 'IonSwipeBac', _on: { onSwipeSelected: 'scorriMemo' } },
          ],
        },
      ],
    },
  ],
} as const;

export const memoMap = {
  class: 'Collection',
  name: 'dmBacheca',
  of: () => Bacheca,
  orderBy: 'DataOra DESC',
  pageSize: 10,
  template: 'tplBacheca',
  fills: { 'Text.innerHTML': 'Messaggio' },
  _on: { onRowComposition: 'componiMemo' },
} as const;

/** The element of a memo, with what is in it. */
export type MemoRow = Named<Below<typeof memoList>>['tplBacheca'];

/** Shows the newest memos of the whole club. */
export function* loadMemos(screen: ClubScreen, list: Collection<Bacheca>): Waiting<void> {
  const { app, member } = screen;
  const isNewest = newest(screen, list.name!);
  try {
    const memos = yield* CVDB.Bacheca.loadCollection(app, {}, { orderBy: 'DataOra desc', maxRows: 100 });
    yield* CVDB.Utils.setMemoLetti(app, member.Codice, memos);
    if (isNewest()) list.collection = memos;
  } catch (error) {
    if (isNewest()) list.clear();
    throw error;
  }
}

/** Which memo an icon has shown last: a list that loads anew gives its rows' elements to other memos. */
const shownBy = new WeakMap<object, Bacheca>();

export function showMemo(
  screen: ClubScreen,
  memo: Bacheca,
  { IonSwipeBac, IconaBac, IonLabel }: MemoRow,
): void {
  const { icon, gains, loses } = memoLook(memo);
  IonSwipeBac.side = isStaff(screen.app.Utente) ? 'right' : '';
  if (shownBy.get(IconaBac) !== memo.document) IconaBac.className = '';
  shownBy.set(IconaBac, memo.document);
  IconaBac.icon = icon;
  IconaBac.addClass(gains);
  IconaBac.removeClass(loses);
  IonLabel.SottotitoloBac.innerText = screen.app.locale.moment(memo.DataOra).format('DD/MM/YYYY HH:mm');
}

/** Keeps in mind that the member has read it, with the news that it is about. */
export function* markRead({ member }: ClubScreen, memo: Bacheca): Waiting<void> {
  memo.Letto = yield* member.setLetturaBacheca(memo.Codice);
  if (memo.Tipo === vltTipoNotifica.News) yield* member.setLetturaNews(memo.IDCodice!);
}

/** What staff have chosen beside a memo. */
export function* swipeMemo({ app }: ClubScreen, memo: Bacheca, command: unknown): Waiting<void> {
  if (command !== SwipeElimina.Elimina) return;
  if (yield* question(app, 'Eliminare il memo?')) yield* deleteOrTell(app, memo);
}
