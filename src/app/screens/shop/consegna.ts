import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import type { RowOf } from '../../../server/datamap/ui/definition.ts';
import { Prenotazione } from '../../documents/prenotazione.ts';
import { CVDB } from '../../documents/registry.ts';
import { vlStatoPrenotazione } from '../../values/club-lists.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { question, saveFailed } from '../../popups/dialogs.ts';
import { barButtons, headerButton, wideButton } from '../shared/editor.ts';
import { column, page } from '../shared/page.ts';
import { bookedItems, showBooking, type BookedItems } from './booked-items.ts';
import { chooseReceiver } from './choose-receiver.ts';

const bars = page(
  'IonNavBar',
  'Consegne',
  [
    column({
      class: 'Container',
      name: 'listConsegna',
      children: [
        {
          class: 'IonList',
          name: 'IonList',
          children: [
            {
              class: 'IonItem',
              name: 'TemplateCons',
              children: [
                { class: 'IonThumbnail', name: 'ThumbnailCons', itemSide: 'left' },
                {
                  class: 'IonLabel',
                  name: 'IonLabel',
                  children: [
                    { class: 'IonText', name: 'NomeProdotto', type: 'h2' },
                    { class: 'IonText', name: 'Prezzo', type: 'p' },
                    { class: 'IonText', name: 'Taglia', type: 'p' },
                  ],
                },
                {
                  class: 'IonCheckbox',
                  name: 'chkConsegna',
                  itemSide: 'right',
                  _on: { onChange: 'calcolaPrezzo' },
                },
              ],
            },
          ],
        },
      ],
    }),
  ],
  barButtons(
    headerButton('btnConsegna', 'cart', 'Consegna', 'apriConsegna'),
    headerButton('btnAddMerc', 'add-circle', 'Nuovo gadget', 'nuovoGadget'),
  ),
);

const amount = <const N extends string>(name: N, innerText: string) =>
  ({ class: 'IonText', name, type: 'span', className: 'color-white', innerText }) as const;

const footer = {
  class: 'IonFooter',
  name: 'IonFooter',
  className: 'bg-dark',
  children: [
    column(
      {
        class: 'Container',
        name: 'cntFooter',
        className: 'd-flex justify-content-between padding-top padding-horizontal',
        children: [amount('txtPrezzo', '0.00 € '), amount('txtTotale', '')],
      },
      {
        class: 'Container',
        name: 'cntConferma',
        className: 'padding-horizontal',
        style: { paddingTop: '4px', paddingBottom: '8px' },
        children: [wideButton('btnConferma', 'Conferma', 'primary', 'conferma')],
      },
    ),
  ],
} as const;

const tree = [
  { ...bars, children: [...bars.children, footer] },
  {
    class: 'Collection',
    name: 'dmPrenotazioni',
    of: () => Prenotazione,
    template: 'TemplateCons',
    fills: { 'chkConsegna.checked': 'Selected' },
    _on: { onRowComposition: 'componi' },
  },
] as const satisfies readonly Definition[];

/** Staff hand over what a member has booked. */
export class Consegna extends clubScreen(tree) implements HandlersOf<typeof tree> {
  declare biker: string;
  declare booked: BookedItems;

  override *onLoad({ biker }: Routes['Consegna']): Waiting<void> {
    this.biker = biker;
    yield* this.loadOpen();
  }
  /** Shows what there is still to collect. What was ticked before stays so. */
  private *loadOpen(): Waiting<void> {
    const { app, biker } = this;
    const ticked = new Set(this.selected.map(({ Codice }) => Codice));
    const open = { IDUtente: biker, Stato: vlStatoPrenotazione.Prenotato };
    const bookings = yield* CVDB.Prenotazione.loadCollection(app, open);
    const all = bookings.getLoopCollection();
    for (const booking of all) if (ticked.has(booking.Codice)) booking.Selected = true;
    this.booked = yield* bookedItems(app, all);
    this.txtTotale.innerText = this.sumOf(all);
    this.dmPrenotazioni.collection = bookings;
  }
  private sumOf(bookings: readonly Prenotazione[]): string {
    const sum = bookings.reduce((total, { Totale }) => total + (Totale ?? 0), 0);
    return `${CVDB.Utils.formatNumber(this.app, sum)} €`;
  }
  private get selected(): Prenotazione[] {
    return this.dmPrenotazioni.getLoopCollection().filter(({ Selected }) => Selected === true);
  }

  componi(
    { document: booking }: RowOf<Consegna['dmPrenotazioni']>,
    { ThumbnailCons: picture, IonLabel }: Consegna['TemplateCons'],
  ): void {
    const { NomeProdotto: name, Prezzo: price, Taglia: size } = IonLabel;
    showBooking(this.app, booking, this.booked, { name, price, size, picture });
  }
  calcolaPrezzo(): void {
    this.txtPrezzo.innerText = this.sumOf(this.selected);
  }

  *conferma(): Waiting<void> {
    if (yield* question(this.app, 'Conferma la consegna degli articoli selezionati?'))
      yield* this.setRitirato();
  }
  *setRitirato(): Waiting<void> {
    const { app, dmPrenotazioni, member } = this;
    // Some may have been handed over already, before an earlier save has failed.
    const open = this.selected.filter(({ Stato }) => Stato === vlStatoPrenotazione.Prenotato);
    const handOver = { IDUtenteConsegna: member.Codice, DataConsegna: app.locale.now().toDate() };
    for (const booking of open) Object.assign(booking, { Stato: vlStatoPrenotazione.Ritirato, ...handOver });
    if (yield* dmPrenotazioni.save()) {
      this.pop();
      return;
    }
    for (const booking of open) if (booking.updated) booking.restoreOriginal();
    yield* saveFailed(app);
    yield* this.loadOpen(); // some may be gone
    this.calcolaPrezzo();
  }

  *apriConsegna(): Waiting<void> {
    yield* chooseReceiver(this);
  }
  nuovoGadget(): void {
    this.push('MerchandisingGestione');
  }
}
publish('Consegna', Consegna);
