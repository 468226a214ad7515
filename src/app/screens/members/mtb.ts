import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import type { InRow, RowOf } from '../../../server/datamap/ui/definition.ts';
import { Mtb as Bike } from '../../documents/mtb.ts';
import { CVDB } from '../../documents/registry.ts';
import { boughtIn } from '../../rules/bike.ts';
import { clubScreen } from '../screen.ts';
import { newest } from '../shared/newest.ts';
import { page } from '../shared/page.ts';

const tree = [
  page(
    'IonNavBar',
    'Le mie MTB',
    [
      {
        class: 'IonList',
        name: 'IonList',
        children: [
          {
            class: 'IonItem',
            name: 'Template',
            type: 'button',
            _on: { onClick: 'apri' },
            children: [
              { class: 'IonThumbnail', name: 'Image', itemSide: 'left' },
              {
                class: 'IonLabel',
                name: 'IonLabel',
                children: [
                  { class: 'IonText', name: 'NomeMtb', type: 'h2', className: 'text-nowrap' },
                  { class: 'IonText', name: 'DataAcquisto', type: 'h3' },
                  { class: 'IonText', name: 'Descrizione', type: 'p' },
                ],
              },
            ],
          },
        ],
      },
      {
        class: 'Container',
        name: 'NessunaMtb',
        className: 'padding',
        visible: false,
        children: [
          {
            class: 'IonText',
            name: 'IonText',
            type: 'h5',
            alignment: 'center',
            innerText: 'Nessuna MTB presente, cliccare sul + per aggiungerne una',
          },
        ],
      },
    ],
    {
      class: 'IonButtons',
      name: 'IonButtons',
      children: [
        {
          class: 'IonButton',
          name: 'btnAdd',
          icon: 'add-circle',
          iconPosition: 'only',
          color: 'light',
          tooltip: 'Nuova MTB',
          _on: { onClick: 'aggiungi' },
        },
      ],
    },
  ),
  {
    class: 'Collection',
    name: 'dmMtb',
    of: () => Bike,
    template: 'Template',
    fills: { NomeMtb: 'Nome', Descrizione: 'Descrizione' },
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
    row.Image.src = CVDB.Utils.getFoto(this.app, bike.Foto);
    row.IonLabel.DataAcquisto.innerText = boughtIn(bike);
  }
  apri(_event: unknown, { row }: InRow<Mtb['dmMtb']>): void {
    this.push('MtbGestione', { doMtb: row.document });
  }
  aggiungi(): void {
    this.push('MtbGestione');
  }
}
publish('Mtb', Mtb);
