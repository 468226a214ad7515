import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { HandlersOf } from '../../../server/core/ui/definition.ts';
import type { RemElem } from '../../../server/core/ui/rem-elem.ts';
import type { Merchandising } from '../../documents/merchandising.ts';
import type { Prenotazione } from '../../documents/prenotazione.ts';
import { CVDB } from '../../documents/registry.ts';
import { isAvailable, missingOfBooking, rightsOnBooking } from '../../rules/booking.ts';
import { refusalOf, refusals } from '../../rules/refusals.ts';
import { itemTexts, photosOf, sizesOf } from '../../rules/shop-item.ts';
import { isStaff } from '../../rules/staff.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { allFilled, deleteOrTell, notice, question, saveFailed, warning } from '../../popups/dialogs.ts';
import { openPhoto, photoAddress } from '../shared/open-photo.ts';
import { tree } from './mercandising-dettaglio.tree.ts';

/** Something that the club sells, with the member's booking of it. */
export class MercandisingDettaglio extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override onLoad({ gadget, prenot }: Routes['MercandisingDettaglio']): void {
    this.dmGadget.document = gadget;
    this.btnEdit.visible = isStaff(this.app.Utente);
    const rights = rightsOnBooking(this.member.Codice, gadget, prenot);
    this.IonListPren.visible = rights.section;
    this.btnPrenota.visible = this.btnCancella.visible = rights.buttons;
    this.fldTaglia.disabled = this.fldNote.disabled = !rights.size;
    this.fldQuantita.disabled = !rights.quantity;
    this.setListTaglie();
    const booking = prenot ?? this.newBooking();
    booking.Unitario = gadget.Prezzo;
    this.dmPrenotazione.document = booking;
  }
  private newBooking(): Prenotazione {
    const booking = new CVDB.Prenotazione(this.app);
    booking.inserted = true;
    return Object.assign(booking, { IDMerchandising: this.item.Codice, IDUtente: this.member.Codice });
  }
  /** The item may have been edited. */
  override onBack(): void {
    this.setTemplate();
    this.showCampi();
  }

  private get item(): Merchandising {
    return this.dmGadget.document!.document;
  }
  private get booking(): Prenotazione {
    return this.dmPrenotazione.document!.document;
  }

  // ---- The item ----

  /** Shares the band among the pictures that there are. */
  setTemplate(): void {
    const photos = photosOf(this.item);
    const bands = [this.Template1, this.Template2, this.Template3, this.Template4];
    for (const [i, band] of bands.entries()) {
      band.visible = photos.length === i + 1;
      if (!band.visible) continue;
      for (const [place, image] of band.elements!.entries()) {
        image['src'] = CVDB.Utils.getFoto(this.app, photos[place]);
        image['opens'] = photoAddress(this.app, photos[place]);
      }
    }
  }
  componiGadget({ document: item }: Merchandising): void {
    this.setTemplate();
    this.PrezzoGadget.innerText = `€ ${CVDB.Utils.formatNumber(this.app, item.Prezzo)}`;
    this.RowNumeroPezzi.NumeroPezzi.innerText = String(item.NumeroPezzi ?? '');
    this.IonGrid.Prenotazioni.Prenotazioni.innerText = String(item.Prenotazioni ?? '');
    const texts = itemTexts[item.Stato ?? ''];
    if (!texts) return;
    this.titoloNumeroPezzi.innerText = texts.pieces;
    this.TitoloDisp.innerText = texts.free;
  }
  /** The names of the pictures end with their places. */
  *apriFoto(_event: unknown, { name }: RemElem): Waiting<void> {
    yield* openPhoto(this.app, photosOf(this.item)[Number(name.at(-1)) - 1] ?? null);
  }
  modifica(): void {
    this.push('MerchandisingGestione', { gadget: this.item });
  }
  apriPrenotazioni(): void {
    this.push('Prenotazioni', { gadget: this.item });
  }

  // ---- The booking ----

  setListTaglie(): void {
    this.dmTaglia.clear();
    for (const size of sizesOf(this.item)) this.dmTaglia.add({ Codice: size, Descrizione: size });
  }
  /** After the first look, whatever can be booked shows its form, and nothing else does. */
  showCampi(): void {
    const isOpen = this.item.Prenotabile === true;
    this.IonListPren.visible = isOpen;
    this.btnPrenota.visible = this.btnCancella.visible =
      isOpen && this.booking.IDUtente === this.member.Codice;
  }
  /** Follows the quantity as it is typed. */
  mostraTotale(): void {
    this.fldTotale.value = CVDB.Utils.formatNumber(this.app, this.booking.Totale);
  }

  *verificaCampi(): Waiting<boolean> {
    const { app, item, booking } = this;
    if (!(yield* allFilled(app, missingOfBooking(booking)))) return false;
    const isThere = isAvailable(booking, item);
    if (!isThere) yield* warning(app, refusals.notEnough, 'Ok');
    return isThere;
  }
  /** Saves a booking without changes, too: that counts the item anew. */
  *prenota(): Waiting<void> {
    const { app, booking } = this;
    if (!(yield* this.verificaCampi())) return;
    if (yield* booking.save()) {
      yield* this.item.reload(); // the shop's list shows how many are left
      yield* notice(app, 'Operazione eseguita, grazie!');
      this.pop();
      return;
    }
    if (refusalOf(booking) === 'notEnough') yield* this.item.reload(); // somebody was faster
    yield* saveFailed(app, booking);
  }
  *cancella(): Waiting<void> {
    const { app } = this;
    if (!(yield* question(app, 'Eliminare la prenotazione?'))) return;
    // What is deleted leaves the form at once, so it keeps a copy.
    if (!(yield* deleteOrTell(app, this.booking.clone()))) return;
    yield* this.item.reload();
    yield* notice(app, 'Operazione eseguita');
    this.pop();
  }
}
publish('MercandisingDettaglio', MercandisingDettaglio);
