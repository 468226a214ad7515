import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { HandlersOf } from '../../../server/core/ui/definition.ts';
import type { RemElem } from '../../../server/core/ui/rem-elem.ts';
import type { InRow, RowOf } from '../../../server/datamap/ui/definition.ts';
import { CVDB } from '../../documents/registry.ts';
import { itemTexts } from '../../rules/shop-item.ts';
import { isStaff } from '../../rules/staff.ts';
import { vlStatoPrenotazione, vltStatoMerchand } from '../../values/club-lists.ts';
import { clubScreen } from '../screen.ts';
import { newest } from '../shared/newest.ts';
import { bookedItems, showBooking, type BookedItems } from './booked-items.ts';
import { chooseReceiver } from './choose-receiver.ts';
import { openItem } from './open-item.ts';
import { tree } from './merchandising.tree.ts';

/** The club's shop: what can be booked, what lies ready, and what the member has booked. */
export class Merchandising extends clubScreen(tree) implements HandlersOf<typeof tree> {
  /** What the member's own bookings are about. */
  declare booked: BookedItems;

  override *onLoad(): Waiting<void> {
    this.btnAddMerc.visible = this.btnConsegna.visible = isStaff(this.app.Utente);
    yield* this.mostraPrenotabili();
  }

  private select(tab: RemElem): void {
    for (const button of [this.TabPrenotabili, this.TabDisponibili, this.TabIMiei]) {
      if (button === tab) button.addClass('segment-activated');
      else button.removeClass('segment-activated');
    }
    this.listMie.visible = tab === this.TabIMiei;
    this.listMerch.visible = !this.listMie.visible;
  }
  *mostraPrenotabili(): Waiting<void> {
    this.select(this.TabPrenotabili);
    yield* this.caricaMerchandising(vltStatoMerchand.Prenotabile);
  }
  *mostraDisponibili(): Waiting<void> {
    this.select(this.TabDisponibili);
    yield* this.caricaMerchandising(vltStatoMerchand.Disponibile);
  }
  *mostraMiei(): Waiting<void> {
    const { app, member } = this;
    this.select(this.TabIMiei);
    this.infoMerch.innerText = 'Sono i Gadget che hai prenotato e/o che hai ritirato';
    const isNewest = newest(this, 'list');
    const bookings = yield* CVDB.Prenotazione.loadCollection(app, { IDUtente: member.Codice });
    const items = yield* bookedItems(app, bookings.getLoopCollection());
    if (!isNewest()) return;
    this.booked = items;
    this.dmPrenotazioni.collection = bookings;
    this.NessunGadget.visible = !bookings.length;
  }
  *caricaMerchandising(stato: string): Waiting<void> {
    this.infoMerch.innerText = itemTexts[stato]?.info ?? this.infoMerch.innerText;
    const isNewest = newest(this, 'list');
    const items = yield* CVDB.Merchandising.loadCollection(this.app, { Stato: stato });
    if (!isNewest()) return;
    this.dmMercatino.collection = items;
    this.NessunGadget.visible = !items.length;
  }

  componiGadget(
    { document: item }: RowOf<Merchandising['dmMercatino']>,
    { Thumbnail, IonLabel }: Merchandising['TemplateMerc'],
  ): void {
    IonLabel.NomeProdotto.innerText = item.NomeProdotto ?? '';
    IonLabel.Prezzo.innerText = `€ ${CVDB.Utils.formatNumber(this.app, item.Prezzo)}`;
    IonLabel.Disponibilita.innerText = itemTexts[item.Stato ?? '']?.left(item.Disponibilita ?? 0) ?? '';
    Thumbnail.src = CVDB.Utils.getFoto(this.app, item.Foto1);
  }
  componiPrenotazione(
    { document: booking }: RowOf<Merchandising['dmPrenotazioni']>,
    { ThumbnailMie: picture, IonLabel }: Merchandising['TemplateMie'],
  ): void {
    const { NomeProdottoMie: name, PrezzoMie: price, Taglia: size, StatoMie: state } = IonLabel;
    showBooking(this.app, booking, this.booked, { name, price, size, picture });
    state.innerText = vlStatoPrenotazione.decodeValue(booking.Stato)?.n ?? '';
  }

  *apriGadget(_event: unknown, { row }: InRow<Merchandising['dmMercatino']>): Waiting<void> {
    yield* openItem(this, row.document);
  }
  nuovoGadget(): void {
    this.push('MerchandisingGestione');
  }
  *apriConsegna(): Waiting<void> {
    yield* chooseReceiver(this);
  }
}
publish('Merchandising', Merchandising);
