import { all, type Waiting } from '../../../shared/coroutine.ts';
import { encodeMarkup } from '../../../shared/markup.ts';
import { publish } from '../../../server/core/namespace.ts';
import { log } from '../../../server/core/process/log.ts';
import type { HandlersOf } from '../../../server/core/ui/definition.ts';
import type { Collection } from '../../../server/documents/collection.ts';
import type { Evento } from '../../documents/evento.ts';
import type { Partecipante } from '../../documents/partecipante.ts';
import { CVDB } from '../../documents/registry.ts';
import type { Utente } from '../../documents/utente.ts';
import { companyText, contactOf, meetingLines, patterns, startLine } from '../../rules/event-text.ts';
import { joinOf, sectionsOf, staffButtons } from '../../rules/event-view.ts';
import { isStaff } from '../../rules/staff.ts';
import { webAddress } from '../../rules/web-address.ts';
import { vltTipoNotifica } from '../../values/club-lists.ts';
import { directionsTo } from '../../session/show.ts';
import { loadDeposits, totalOf } from '../deposits/event-deposits.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { deleteOrTell, question, warning } from '../../popups/dialogs.ts';
import { comesToMeal, joinOrLeave, showJoin, takesPart } from '../shared/join.ts';
import { withLoading } from '../../popups/loading.ts';
import { newest } from '../shared/newest.ts';
import { openPhoto } from '../shared/open-photo.ts';
import { colourIcons, formatOf, showGrades, showHead, showLink, showParts, showPlace } from './event-card.ts';
import { tree } from './evento-dettaglio.tree.ts';

/** One event as a card. Members join or leave it here, staff lead it to its end. */
export class EventoDettaglio extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override *onLoad({ doEv: event, storia }: Partial<Routes['EventoDettaglio']>): Waiting<void> {
    if (!event) return;
    const isNewest = newest(this, 'event');
    const { Partecipanti, ParTerzoTempo } = event;
    yield* all([...(event.Prenotabile ? [Partecipanti.reload()] : []), ParTerzoTempo.reload()]);
    if (!isNewest()) return;

    const isPast = storia === true;
    showParts(this, sectionsOf(event, Partecipanti.length, ParTerzoTempo.length));
    showParts(this, staffButtons(isStaff(this.app.Utente), isPast));
    this.dmEvento.document = event;
    this.dmPartecipanti.collection = Partecipanti;
    this.countRiders();
    this.TitoloTerzoTempo.innerText = `Terzo tempo (${event.NumeroTT ?? 0})`;
    this.dmTerzoTempo.collection = ParTerzoTempo;

    const { member } = this;
    const placesLeft = (event.PostiDisponibili ?? 0) - Partecipanti.length;
    log('DEBUG', `${placesLeft} places left`, 'EventoDettaglio');
    const join = joinOf(placesLeft, takesPart(member, event), comesToMeal(member, event), isPast);
    showJoin(this.btnPartecipa, join);
    this.IonCard.visible = true;
  }
  /** The event may have been edited. */
  override onBack(): void {
    this.setDifficolta();
    this.dmEvento.updateElements();
  }

  private get event(): Evento {
    return this.dmEvento.document!.document;
  }

  // ---- What the card says. What has been hidden here stays so until the screen opens anew. ----

  componiEvento(): void {
    const { event } = this;
    const format = formatOf(this.app);
    showHead(this, event);
    this.DataScadenzaPr.innerText = format(event.DataScadenzaPr, patterns.deadline);
    this.Ritrovo.innerHTML = meetingLines(event, format);
    this.Partenza.innerText = startLine(event, format);
    if (!this.Partenza.innerText) this.cntPartenza.visible = false;
    this.cntPartenza.opens = directionsTo(event.LatitudinePartenza, event.LongitudinePartenza);
    this.cntPartenza.Maps.visible = Boolean(this.cntPartenza.opens);
    this.setDifficolta();
    colourIcons(this, event);
    showLink(this.btnLinkWhip, event.linkStrava);
    showLink(this.btnLinkFacebook, event.linkFacebook);
    showLink(this.btnLinkFocus, event.linkAlt1);
    showLink(this.btnLinkSantaCruz, event.linkAlt2);
    this.OraTT.innerText = format(event.OraTT, patterns.time);
    this.DataScadenzaTT.innerText = format(event.DataScadenzaTT, patterns.deadline);
    this.showContact(event);
    showPlace(this.cntRitrovo, this.Ritrovo.innerHTML, event.LatitudineRitrovo, event.LongitudineRitrovo);
    showPlace(this.cntLuogoTT, event.LuogoTT, event.LatitudineTT, event.LongitudineTT);
  }
  private showContact(event: Evento): void {
    const contact = contactOf(event);
    if (!contact) this.cntInfo.visible = false;
    for (const [line, text, scheme] of [
      [this.lnkTel, contact?.phone, 'tel:'],
      [this.lnkEmail, contact?.email, 'mailto:'],
    ] as const) {
      line.innerText = text ?? '';
      line.opens = scheme + line.innerText.replaceAll(' ', '');
      if (text === '') line.visible = false;
    }
  }
  setDifficolta(): void {
    if (this.dmEvento.document) showGrades(this, this.event);
  }

  // ---- Ways to elsewhere ----

  *apriFoto(): Waiting<void> {
    yield* openPhoto(this.app, this.event.FileFoto);
  }
  *telefona(): Waiting<void> {
    yield* this.app.open(this.lnkTel.opens);
  }
  *scrivi(): Waiting<void> {
    yield* this.app.open(this.lnkEmail.opens);
  }
  *vaiRitrovo(): Waiting<void> {
    yield* this.app.openMaps(this.event.LatitudineRitrovo, this.event.LongitudineRitrovo);
  }
  *vaiPartenza(): Waiting<void> {
    yield* this.app.openMaps(this.event.LatitudinePartenza, this.event.LongitudinePartenza);
  }
  *vaiTerzoTempo(): Waiting<void> {
    yield* this.app.openMaps(this.event.LatitudineTT, this.event.LongitudineTT);
  }
  *apriWhip(): Waiting<void> {
    yield* this.openLink(this.event.linkStrava);
  }
  *apriFotoEvento(): Waiting<void> {
    yield* this.openLink(this.event.linkFacebook, '_system');
  }
  *apriFocus(): Waiting<void> {
    yield* this.openLink(this.event.linkAlt1, '_system');
  }
  *apriSantaCruz(): Waiting<void> {
    yield* this.openLink(this.event.linkAlt2, '_system');
  }
  private *openLink(link: string | null, target?: string): Waiting<void> {
    const address = webAddress(link);
    if (address) yield* this.app.open(address, target);
  }

  // ---- Who takes part ----

  *partecipa(): Waiting<void> {
    const { btnPartecipa } = this;
    const show = (hasLeft: boolean): Waiting<void> => {
      if (hasLeft) showJoin(btnPartecipa, 'free');
      this.countRiders(); // the member's picture has gone, or is back
      return [];
    };
    yield* joinOrLeave(this, this.event, show, this.dmPartecipanti.count);
  }
  private countRiders(): void {
    this.TitoloPartecipanti.innerText = `Partecipanti (${this.dmPartecipanti.count})`;
  }
  *apriPartecipanti(): Waiting<void> {
    yield* withLoading(this.app, this.openMembers(this.dmPartecipanti), 'Keep calm...');
  }
  /** Staff have to tell the restaurant who comes with whom. */
  *apriTerzoTempo(): Waiting<void> {
    const guests = isStaff(this.app.Utente) ? this.dmTerzoTempo.getLoopCollection() : [];
    const notes = new Map(guests.map((place) => [place.IDUtente, companyText(place)]));
    yield* withLoading(this.app, this.openMembers(this.dmTerzoTempo, notes), 'Keep calm...');
  }
  private *openMembers(rows: Collection<Partecipante>, notes?: ReadonlyMap<string, string>): Waiting<void> {
    this.pushBehindNotice('Bikers', { coll: yield* this.membersOf(rows), notes });
  }
  private *membersOf(rows: Collection<Partecipante>): Waiting<Collection<Utente>> {
    const codes = rows.getLoopCollection().map(({ IDUtente }) => IDUtente);
    return yield* CVDB.Utente.loadCollection(this.app, { Codice: codes });
  }

  // ---- Staff ----

  modifica(): void {
    this.push('EventoGestione', { doEv: this.event });
  }
  concludi(): void {
    this.push('Partecipanti', { doEv: this.event, tipo: 'concludi', remove: 1 });
  }
  annulla(): void {
    this.push('Partecipanti', { doEv: this.event, tipo: 'annulla', remove: 1 });
  }
  // What is deleted leaves the lists that show it at once, so the card keeps a copy.
  *elimina(): Waiting<void> {
    if (!(yield* question(this.app, 'Sei sicuro di voler eliminare questa attività?'))) return;
    if (yield* deleteOrTell(this.app, this.event.clone())) this.pop();
  }
  *eliminaConMemo(): Waiting<void> {
    const { app, event, member } = this;
    const { Titolo } = event;
    if (!(yield* question(app, `Eliminare l'evento ${encodeMarkup(Titolo)} ?`))) return;
    const gone = event.clone();
    gone.deleted = true;
    if (yield* gone.save()) {
      yield* CVDB.Utils.createMemo(app, member.Codice, vltTipoNotifica.EventoCancellato, Titolo);
      this.pop();
    } else yield* warning(app, "Non è stato possibile eliminare l'evento");
  }
  *apriAcconti(): Waiting<void> {
    yield* withLoading(this.app, this.openDeposits(), 'Keep calm...');
  }
  private *openDeposits(): Waiting<void> {
    const { app, event } = this;
    const [deposits, members] = yield* all([loadDeposits(app, event), this.membersOf(this.dmPartecipanti)]);
    for (const member of members.getLoopCollection()) member.setQuotaEvento(deposits);
    this.pushBehindNotice('AccontiBikers', { evento: event, totale: totalOf(deposits), coll: members });
  }
}
publish('EventoDettaglio', EventoDettaglio);
