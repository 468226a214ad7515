import type { Waiting } from '../../shared/coroutine.ts';
import { publish } from '../../server/core/namespace.ts';
import { flag, text } from '../../server/database/schema/declare.ts';
import type { SaveStep, Validation } from '../../server/documents/types.ts';
import { bookingTotal } from '../rules/booking-total.ts';
import { Prenotazione as table } from '../schema/shop.ts';
import { vlStatoPrenotazione } from '../values/club-lists.ts';
import { documentOf } from './club-document.ts';
import { cloud } from './cloud.ts';
import { shownMember } from './shown-members.ts';

const letter = {
  takes: { oggetto: 'vc', destinatario: 'vc', arrdasost: null, arrsosti: null },
  gives: 'vc',
} as const;

/** A member's booking of something that the club sells. */
export class Prenotazione extends documentOf(table, {
  derived: { NomeCognome: text, NickName: text, Selected: flag },
  remote: { mailDisponibile: letter, mailPrenotabile: letter },
}) {
  override onInserting(): void {
    if (!this.inserted) return;
    this.DataOra = this.app!.locale.now().toDate();
    this.Stato = vlStatoPrenotazione.Prenotato;
  }
  override onValidate({ reason, property }: Validation): void {
    if (reason !== 'change' || property !== Prenotazione.Quantita) return;
    this.Totale = bookingTotal(this.Quantita, this.Unitario);
  }
  override *afterLoad(alreadyLoaded: boolean): Waiting<void> {
    const member = alreadyLoaded ? undefined : yield* shownMember(this.app!, this.IDUtente);
    if (!member) return;
    this.NomeCognome = member.getNomeCompleto();
    this.NickName = member.NickName;
  }
  override *onSave(step: SaveStep): Waiting<void> {
    yield* cloud.saveBooking(this, step);
  }

  /** Counts the item's booked pieces anew. */
  *aggiornaGadget(): Waiting<void> {
    yield* cloud.aggiornaGadget(this);
  }

  // ---- Mails. The lists hold the names in the letter and, at the same places, what stands there instead. ----

  /** Confirms the order of something that lies ready. */
  *mailDisponibile(
    oggetto: string,
    destinatario: string,
    arrdasost: string[],
    arrsosti: unknown[],
  ): Waiting<void> {
    yield* cloud.mailDisponibile(this, oggetto, destinatario, arrdasost, arrsosti);
  }
  /** Confirms the booking of something that the club has yet to order. */
  *mailPrenotabile(
    oggetto: string,
    destinatario: string,
    arrdasost: string[],
    arrsosti: unknown[],
  ): Waiting<void> {
    yield* cloud.mailPrenotabile(this, oggetto, destinatario, arrdasost, arrsosti);
  }
}
publish('CVDB.Prenotazione', Prenotazione);
