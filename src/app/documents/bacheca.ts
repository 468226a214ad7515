import type { Waiting } from '../../shared/coroutine.ts';
import { publish } from '../../server/core/namespace.ts';
import { flag } from '../../server/database/schema/declare.ts';
import type { SaveStep } from '../../server/documents/types.ts';
import { Bacheca as table } from '../schema/board.ts';
import { documentOf, fillEmpty } from './club-document.ts';
import { CVDB } from './registry.ts';

/** A memo of the notice board: somebody has done something. `Utils.createMemo` writes them. */
export class Bacheca extends documentOf(table, {
  derived: { Letto: flag },
  order: ['DataOra', 'Messaggio', 'TipoDue', 'InviaNotifica', 'Letto'],
}) {
  override onInserting(): void {
    if (this.inserted) fillEmpty<Bacheca>(this, { DataOra: this.app!.locale.now().toDate() });
  }
  /** A phone's memo is pushed by the cloud, which saves it. */
  override *onSave(step: SaveStep): Waiting<void> {
    const { app, InviaNotifica, IDCodice, Tipo, Messaggio } = this;
    if (step.phase !== 'afterSave' || app!.runsLocally() || !this.updated || this.deleted || !InviaNotifica)
      return;
    yield* CVDB.Utils.InviaNotifiche(app!, '', IDCodice!, Tipo!, Messaggio);
  }

  /** Tells whether the member has read it. */
  *setLetto(IDUtente: string): Waiting<void> {
    const mark = yield* CVDB.BachecaLettura.loadByKey(this.app!, { IDUtente, IDBacheca: this.Codice });
    this.Letto = mark !== null;
  }
}
publish('CVDB.Bacheca', Bacheca);
