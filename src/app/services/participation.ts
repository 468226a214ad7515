import type { Waiting } from '../../shared/coroutine.ts';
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

const rowsOf = (event: Evento, kind: Kind) => (kind === ride ? event.Partecipanti : event.ParTerzoTempo);

/** Gives the cloud's reason when it refuses the row: its clock and its event hold, not those of a phone. */
function* book(member: Utente, event: Evento, kind: Kind, more: Partial<Partecipante> = {}): Waiting<string> {
  const known = rowsOf(event, kind).getLoopCollection();
  if (known.some((row) => row.IDUtente === member.Codice && !row.deleted)) return 'OK';
  const row = new CVDB.Partecipante(member.app);
  row.inserted = true;
  Object.assign(row, { IDUtente: member.Codice, IDEvento: event.Codice, Tipo: kind, ...more });
  if (yield* row.save()) {
    rowsOf(event, kind).add(row);
    return 'OK';
  }
  const reason = reasonOf(row);
  if (reason) return reason;
  // Nobody has two places, and the event's rows may be older than the member's last attempt.
  const own = { IDEvento: event.Codice, IDUtente: member.Codice, Tipo: kind };
  return (yield* CVDB.Partecipante.loadCollection(member.app!, own)).length ? 'OK' : 'ERR';
}

const bookPlaces = (
  member: Utente,
  event: Evento,
  people: number | null | undefined,
  company: string | null | undefined,
): Waiting<string> => book(member, event, meal, { NumeroTT: people ?? null, ConChi: company ?? null });

export function* bookMeal(...wish: Parameters<typeof bookPlaces>): Waiting<boolean> {
  return (yield* bookPlaces(...wish)) === 'OK';
}

/** Also removes a second row, which nobody could get rid of otherwise. */
function* dropMeal(member: Utente, event: Evento): Waiting<boolean> {
  const example = { IDEvento: event.Codice, IDUtente: member.Codice, Tipo: meal };
  const booked = yield* CVDB.Partecipante.loadCollection(member.app!, example);
  let good = true;
  for (const row of booked.getLoopCollection()) {
    row.deleted = true;
    if (!(yield* row.save())) good = false;
  }
  const known = event.ParTerzoTempo;
  if (good)
    for (const row of known.getLoopCollection()) if (row.IDUtente === member.Codice) known.remove(row);
  return good;
}

export interface MealWish {
  wanted: boolean;
  people: number | null;
  company: string | null;
  booked: boolean;
}

/** Takes the place in the ride first: whoever gets none does not come to the meal after it, either. */
export function* join(member: Utente, event: Evento, wish: MealWish, joined: boolean): Waiting<string> {
  const { DataScadenzaPr } = event;
  if (DataScadenzaPr && Date.now() > DataScadenzaPr.getTime()) return refusals.tooLate;
  const answer = joined ? 'OK' : yield* book(member, event, ride);
  if (answer !== 'OK' || wish.wanted === wish.booked) return answer;
  if (wish.wanted) return yield* bookPlaces(member, event, wish.people, wish.company);
  return (yield* dropMeal(member, event)) ? 'OK' : 'ERR';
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
