import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import type { InRow, RowOf } from '../../../server/datamap/ui/definition.ts';
import { Mtb as Bike } from '../../documents/mtb.ts';
import { CVDB } from '../../documents/registry.ts';
import { clubScreen } from '../screen.ts';
import { barButton, barButtons } from '../shared/editor.ts';
import { newest } from '../shared/newest.ts';
import { nothing } from '../shared/nothing.ts';
import { column, page } from '../shared/page.ts';
import { bikeRow, bikeTexts, showBike } from './bike-row.ts';

const tree = [
  page(
    'IonNavBar',
    'Le mie MTB',
    [
      column(
        { class: 'IonList', name: 'IonList', children: [bikeRow('Template', 'Image', 'apri')] },
        nothing('NessunaMtb', 'Nessuna MTB presente, cliccare sul + per aggiungerne una'),
      ),
    ],
    barButtons(barButton('btnAdd', 'add-circle', 'Nuova MTB', 'aggiungi')),
  ),
  {
    class: 'Collection',
    name: 'dmMtb',
    of: () => Bike,
    template: 'Template',
    fills: bikeTexts,
    _on: { onRowComposition: 'componi' },
  },
] as const satisfies readonly Definition[];

/** The member's bikes. */
export class Mtb extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override *onLoad(): Waiting<void> {
    yield* this.caricaMtb();
  }
  /** The editor works on a document of the list; what was not saved goes with it. */
  override *onBack(): Waiting<void> {
    yield* this.caricaMtb();
  }
  *caricaMtb(): Waiting<void> {
    const isNewest = newest(this, 'mtb');
    const bikes = yield* CVDB.Mtb.loadCollection(this.app, { IDUtente: this.member.Codice });
    if (!isNewest()) return;
    this.dmMtb.collection = bikes;
    this.NessunaMtb.visible = !bikes.length;
  }

  componi({ document: bike }: RowOf<Mtb['dmMtb']>, row: Mtb['Template']): void {
    showBike(this, bike, row.Image, row.IonLabel);
  }
  apri(_event: unknown, { row }: InRow<Mtb['dmMtb']>): void {
    this.push('MtbGestione', { doMtb: row.document });
  }
  aggiungi(): void {
    this.push('MtbGestione');
  }
}
publish('Mtb', Mtb);
