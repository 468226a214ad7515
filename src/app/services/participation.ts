import type { Waiting } from '../../shared/coroutine.ts';
import type { Collection } from '../../server/documents/collection.ts';
import type { Evento } from '../documents/evento.ts';
import type { Partecipante } from '../documents/partecipante.ts';
import { CVDB } from '../documents/registry.ts';
import type { Utente } from '../documents/utente.ts';
import { reasonOf } from '../popups/dialogs.ts';
import { refusals } from '../rules/refusals.ts';
import { vltTipoPartecipante } from '../values/club-lists.ts';

/** How a member takes part in an event, and in the meal after it. Both are rows of their own. */

type Kind = Partecipante['Tipo'];

const { Evento: ride, TerzoTempo: meal } = vltTipoPartecipante;

export const rowsOf = (event: Evento, kind: Kind): Collection<Partecipante> =>
  kind === ride ? event.Partecipanti : event.ParTerzoTempo;

/** What a member says of a place at the meal: how many come, and with whom. */
export type Said = Partial<Pick<Partecipante, 'NumeroTT' | 'ConChi'>>;

function* ownPlaces(member: Utente, { Codice: IDEvento }: Evento, Tipo: Kind): Waiting<Partecipante[]> {
  const example = { IDEvento, IDUtente: member.Codice, Tipo };
  return (yield* CVDB.Partecipante.loadCollection(member.app!, example)).getLoopCollection();
}

/** Whether the member has one of these places of an event, as far as they are loaded. */
export const isAmong = ({ Codice }: Utente, places: Collection<Partecipante>): boolean =>
  places.getLoopCollection().some(({ IDUtente, deleted }) => IDUtente === Codice && !deleted);

/**
 * Takes a place, or stores what is said anew of the one that the member has. Gives the cloud's reason when it refuses that: its
 * clock and its event hold, not those of a phone.
 */
function* book(
  member: Utente,
  event: Evento,
  kind: Kind,
  said: Said = {},
  isBooked = isAmong(member, rowsOf(event, kind)),
): Waiting<string> {
  let [place] = isBooked ? yield* ownPlaces(member, event, kind) : [];
  if (!place) {
    const row = new CVDB.Partecipante(member.app);
    row.inserted = true;
    Object.assign(row, { IDUtente: member.Codice, IDEvento: event.Codice, Tipo: kind, ...said });
    if (yield* row.save()) {
      rowsOf(event, kind).add(row);
      return 'OK';
    }
    const reason = reasonOf(row);
    if (reason) return reason;
    // Nobody has two places, and this one may be from another phone, or from an attempt whose answer was lost.
    [place] = yield* ownPlaces(member, event, kind);
    if (!place) return 'ERR';
  }
  Object.assign(place, said);
  return (yield* place.save()) ? 'OK' : reasonOf(place) || 'ERR';
}

export const bookMeal = (member: Utente, event: Evento, said: Said, isBooked?: boolean): Waiting<string> =>
  book(member, event, meal, said, isBooked);

/** Gives back the member's place. Also removes a second row, which nobody could get rid of otherwise. */
export function* dropPlace(member: Utente, event: Evento, kind: Kind): Waiting<boolean> {
  let good = true;
  for (const row of yield* ownPlaces(member, event, kind)) {
    row.deleted = true;
    if (!(yield* row.save())) good = false;
  }
  const known = rowsOf(event, kind);
  if (good)
    for (const row of known.getLoopCollection()) if (row.IDUtente === member.Codice) known.remove(row);
  return good;
}

export interface MealWish {
  wanted: boolean;
  booked: boolean;
  said: Said;
}

/** Whether nobody joins the ride any more. */
export const isTooLate = ({ DataScadenzaPr }: Evento): boolean =>
  Boolean(DataScadenzaPr) && Date.now() > DataScadenzaPr!.getTime();

/** Takes the place in the ride first: whoever gets none does not come to the meal after it, either. */
export function* join(member: Utente, event: Evento, wish: MealWish, joined: boolean): Waiting<string> {
  if (isTooLate(event)) return refusals.tooLate;
  const answer = joined ? 'OK' : yield* book(member, event, ride);
  if (answer !== 'OK') return answer;
  if (wish.wanted) return yield* bookMeal(member, event, wish.said, wish.booked);
  return !wish.booked || (yield* dropPlace(member, event, meal)) ? 'OK' : 'ERR';
}

/** Saves the whole event, without the member's rows of that kind. */
export function* leave(member: Utente, event: Evento, kind: Kind): Waiting<boolean> {
  const rows = rowsOf(event, kind);
  for (const row of rows.getLoopCollection()) if (row.IDUtente === member.Codice) row.deleted = true;
  if (!(yield* event.save())) return false;
  rows.purgeDeleted(); // what the cloud answers to a phone leaves out a list that has become empty
  return true;
}

export const leaveRide = (member: Utente, event: Evento): Waiting<boolean> => leave(member, event, ride);
export const leaveMeal = (member: Utente, event: Evento): Waiting<boolean> => leave(member, event, meal);
