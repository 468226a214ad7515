import type { Evento } from '../documents/evento.ts';
import { vltTipoEvento } from '../values/club-lists.ts';
import type { Join } from './event-row.ts';

/** Which parts of an event's screen somebody sees. All by the names of their elements. */

type Shown = Pick<Evento, 'Prenotabile' | 'DataScadenzaPr' | 'TerzoTempo' | 'Tipo' | 'Annotazione'>;

export const sectionsOf = (event: Shown, participants: number, guests: number) => ({
  cntPrenotabile: event.Prenotabile === true,
  cntScadenzaPr: Boolean(event.DataScadenzaPr),
  cntTerzoTempo: event.TerzoTempo === true,
  TitoloPartecipanti: participants > 0,
  partecipantiContainer: participants > 0,
  TitoloTerzoTempo: guests > 0,
  partecipantiContainerTT: guests > 0,
  cntMTB: event.Tipo !== vltTipoEvento.Incontro,
  cntAnnotazione: Boolean(event.Annotazione?.trim()),
});

/** A past event can only be corrected. */
export const staffButtons = (isStaff: boolean, isPast: boolean) => ({
  btnEdit: isStaff,
  btnConcludi: isStaff && !isPast,
  btnAnnulla: isStaff && !isPast,
  btnElimina: isStaff && !isPast,
});

/**
 * Members leave a full event too, and nobody joins one without a number of places. A place at the meal can be changed or given back
 * all the same.
 */
export function joinOf(placesLeft: number, isJoined: boolean, comesToMeal: boolean, isPast: boolean): Join {
  if (isPast) return 'hidden';
  if (isJoined) return 'joined';
  return placesLeft > 0 || comesToMeal ? 'free' : 'hidden';
}
