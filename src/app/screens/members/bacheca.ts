import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import type { InRow, RowOf } from '../../../server/datamap/ui/definition.ts';
import type { Bacheca as Memo } from '../../documents/bacheca.ts';
import { clubScreen } from '../screen.ts';
import { loadMemos, markRead, memoList, memoMap, showMemo, swipeMemo } from '../shared/memo-list.ts';
import { openTarget } from '../shared/memo-target.ts';
import { page } from '../shared/page.ts';

const tree = [page('IonNavBar', 'Bacheca', [memoList]), memoMap] as const satisfies readonly Definition[];

/** The notice board as a screen of its own. */
export class Bacheca extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override *onLoad(): Waiting<void> {
    yield* this.caricaBacheca();
  }
  *caricaBacheca(): Waiting<void> {
    yield* loadMemos(this, this.dmBacheca);
  }
  componiMemo(memo: RowOf<Bacheca['dmBacheca']>, row: Bacheca['tplBacheca']): void {
    showMemo(this, memo, row);
  }
  *apriMemo(_event: unknown, { row }: InRow<Bacheca['dmBacheca']>): Waiting<void> {
    yield* markRead(this, row.document);
    yield* this.clickBacheca(row.document);
  }
  *clickBacheca(memo: Memo): Waiting<void> {
    yield* openTarget(this, memo, { emptyProfile: true });
  }
  *scorriMemo(command: unknown, { row }: InRow<Bacheca['dmBacheca']>): Waiting<void> {
    yield* swipeMemo(this, row.document, command);
  }
}
publish('Bacheca', Bacheca);
