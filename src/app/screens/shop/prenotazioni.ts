import { all, type Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import type { RowOf } from '../../../server/datamap/ui/definition.ts';
import { Prenotazione } from '../../documents/prenotazione.ts';
import { CVDB } from '../../documents/registry.ts';
import { TotaleTaglia } from '../../documents/totale-taglia.ts';
import { vlStatoPrenotazione } from '../../values/club-lists.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { column, page } from '../shared/page.ts';

/** These stand in columns, as long as they are short. */
const cell = <const N extends string>(name: N, minWidth: string) =>
  ({
    class: 'IonText',
    name,
    type: 'p',
    className: 'margin-0',
    style: { minWidth, paddingRight: '8px' },
  }) as const;

const tree = [
  page('IonNavBar', '', [
    column(
      {
        class: 'IonList',
        name: 'IonList',
        children: [
          {
            class: 'IonItem',
            name: 'Template',
            children: [
              {
                class: 'IonLabel',
                name: 'IonLabel',
                children: [
                  { class: 'IonText', name: 'Nome', type: 'h2' },
                  {
                    class: 'Container',
                    name: 'cntDati',
                    className: 'd-flex',
                    children: [
                      {
                        class: 'IonText',
                        name: 'txtNickName',
                        type: 'p',
                        style: { minWidth: '100px', paddingRight: '8px' },
                      },
                      { class: 'IonText', name: 'txtTagliaUser', type: 'p' },
                    ],
                  },
                ],
              },
              { class: 'IonBadge', name: 'Badge', color: 'primary', itemSide: 'right' },
            ],
          },
        ],
      },
      {
        class: 'Container',
        name: 'cntTotali',
        className: 'padding',
        children: [
          {
            class: 'IonText',
            name: 'txtTotali',
            type: 'h4',
            className: 'font-weight-600',
            innerText: 'Totali',
          },
          {
            class: 'Container',
            name: 'tplTotale',
            className: 'd-flex',
            children: [cell('txtStato', '50px'), cell('txtQuantita', '50px'), cell('txtTaglia', '70px')],
          },
        ],
      },
    ),
  ]),
  {
    class: 'Collection',
    name: 'dmPrenotazioni',
    of: () => Prenotazione,
    orderBy: 'NomeCognome',
    template: 'Template',
    fills: { Nome: 'NomeCognome', txtNickName: 'NickName', txtTagliaUser: 'Taglia', Badge: 'Quantita' },
    _on: { onRowComposition: 'componi' },
  },
  {
    class: 'Collection',
    name: 'dmTotali',
    of: () => TotaleTaglia,
    template: 'tplTotale',
    _on: { onRowComposition: 'componiTotale' },
  },
] as const satisfies readonly Definition[];

/** Who has booked an item, and how much of each size that makes. */
export class Prenotazioni extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override *onLoad(options?: Partial<Routes['Prenotazioni']>): Waiting<void> {
    const { app } = this;
    const item = options?.gadget;
    if (!item) return;
    this.IonTitle.innerText = item.NomeProdotto ?? '';
    const [totals, bookings] = yield* all([
      item.getTotTaglie(item.Codice),
      CVDB.Prenotazione.loadCollection(app, { IDMerchandising: item.Codice }),
    ]);
    const pieces = totals.getLoopCollection().reduce((sum, { Quantita }) => sum + (Quantita ?? 0), 0);
    this.txtTotali.innerText = `Totale nr. ${pieces}`;
    this.dmTotali.collection = totals;
    this.dmPrenotazioni.collection = bookings;
  }
  componi({ Stato }: RowOf<Prenotazioni['dmPrenotazioni']>, { Badge }: Prenotazioni['Template']): void {
    Badge.color = Stato === vlStatoPrenotazione.Ritirato ? 'secondary' : 'primary';
  }
  componiTotale(
    { Stato, Quantita, Taglia }: RowOf<Prenotazioni['dmTotali']>,
    { txtStato, txtQuantita, txtTaglia }: Prenotazioni['tplTotale'],
  ): void {
    txtStato.innerText = Stato === vlStatoPrenotazione.Prenotato ? 'Pren.' : 'Cons.';
    txtQuantita.innerText = `N. ${Quantita}`;
    txtTaglia.innerText = `Taglia: ${Taglia}`;
  }
}
publish('Prenotazioni', Prenotazioni);
