import type { Waiting } from '../../shared/coroutine.ts';
import { publish } from '../../server/core/namespace.ts';
import type { Collection } from '../../server/documents/collection.ts';
import type { SaveStep, Validation } from '../../server/documents/types.ts';
import { Merchandising as table } from '../schema/shop.ts';
import { vltTipoNotifica } from '../values/club-lists.ts';
import { documentOf } from './club-document.ts';
import { cloud } from './cloud.ts';
import { CVDB } from './registry.ts';
import type { TotaleTaglia } from './totale-taglia.ts';

/**
 * Something that the club sells. `Disponibilita` is what `Prenotazioni`, the pieces in all bookings, leaves of
 * `NumeroPezzi`: the stock, or the number with which the club can order.
 */
export class Merchandising extends documentOf(table, {
  // prettier-ignore
  order: [
    'IDUtente', 'Disponibilita', 'Prenotazioni', 'NumeroPezzi', 'Stato', 'DataInserimento', 'InEvidenza',
  ],
  remote: { getTotTaglie: { takes: { codiceGadget: 'vc' }, gives: { many: 'CVDB.TotaleTaglia' } } },
}) {
  override onInserting(): void {
    if (!this.inserted) return;
    this.Prenotabile = this.Prenotabile === true;
    this.Prenotazioni ||= 0;
    this.DataInserimento = this.app!.locale.now().toDate();
  }
  /** Follows the editor's field. Bookings write the number anew themselves. */
  override onValidate({ reason, property }: Validation): void {
    if (reason !== 'change' || property !== Merchandising.NumeroPezzi) return;
    this.Disponibilita = (this.NumeroPezzi ?? 0) - (this.Prenotazioni ?? 0);
  }
  override *onSave(step: SaveStep): Waiting<void> {
    yield* cloud.saveItem(this, step);
    if (step.phase !== 'afterSave' || !this.inserted || this.deleted) return;
    yield* CVDB.Utils.createMemo(this.app!, this.IDUtente, vltTipoNotifica.Merchandising, this.Codice);
  }

  /** The pieces of an item in all its bookings. */
  *getNumPrenotazioni(codiceGadget: string): Waiting<number> {
    return yield* cloud.getNumPrenotazioni(this, codiceGadget);
  }
  /** The pieces of an item by size and state. */
  *getTotTaglie(codiceGadget: string): Waiting<Collection<TotaleTaglia>> {
    return yield* cloud.getTotTaglie(this, codiceGadget);
  }
}
publish('CVDB.Merchandising', Merchandising);
