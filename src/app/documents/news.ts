import type { Waiting } from '../../shared/coroutine.ts';
import { publish } from '../../server/core/namespace.ts';
import type { Session } from '../../server/core/session/session.ts';
import { flag } from '../../server/database/schema/declare.ts';
import type { Collection } from '../../server/documents/collection.ts';
import type { SaveStep } from '../../server/documents/types.ts';
import { News as table } from '../schema/board.ts';
import { vltTipoNotifica } from '../values/club-lists.ts';
import { documentOf, fillEmpty } from './club-document.ts';
import { cloud } from './cloud.ts';
import { CVDB } from './registry.ts';

export class News extends documentOf(table, {
  derived: { Letto: flag },
  remote: { contatoreNewsNonLette: { takes: { IDClienteAttivo: 'vc' }, gives: { many: 'CVDB.News' } } },
}) {
  override onInserting(): void {
    if (!this.inserted) return;
    fillEmpty<News>(this, { DataOra: this.app!.locale.now().toDate() });
    this.InviaNotifica = true; // the editor may take it back
  }
  override *onSave(step: SaveStep): Waiting<void> {
    if (step.phase !== 'afterSave' || !this.inserted || this.deleted) return;
    yield* CVDB.Utils.createMemo(this.app!, this.IDUtente, vltTipoNotifica.News, this.Codice);
  }

  /** The news that the member has not read. */
  static *contatoreNewsNonLette(app: Session, IDClienteAttivo: string): Waiting<Collection<News>> {
    return yield* cloud.contatoreNewsNonLette(app, IDClienteAttivo);
  }
}
publish('CVDB.News', News);
