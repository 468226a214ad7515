import type { Waiting } from '../../shared/coroutine.ts';
import { publish } from '../../server/core/namespace.ts';
import type { SaveStep } from '../../server/documents/types.ts';
import { Giri as table } from '../schema/activities.ts';
import { vltTipoEvento, vltTipoNotifica } from '../values/club-lists.ts';
import { documentOf, fillEmpty } from './club-document.ts';
import { CVDB } from './registry.ts';

/** A ride of the catalogue. */
export class Giro extends documentOf(table) {
  override onInserting(): void {
    if (!this.inserted) return;
    fillEmpty<Giro>(this, {
      Tipo: vltTipoEvento.Mtb,
      DifficoltaTecnica: 1,
      DifficoltaFisica: 1,
      FileFoto: 'foto1.jpg',
      IndiceMorvisco: 0,
    });
  }
  override *onSave({ phase }: SaveStep): Waiting<void> {
    if (phase !== 'afterSave' || !this.inserted || this.deleted) return;
    yield* CVDB.Utils.createMemo(this.app!, this.IDUtente, vltTipoNotifica.Giro, this.Codice);
  }
}
publish('CVDB.Giro', Giro);
