import { run, type Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import { Single } from '../../server/database/connection/single.ts';
import type { SaveStep } from '../../server/documents/types.ts';
import type { Merchandising } from '../documents/merchandising.ts';
import type { Prenotazione } from '../documents/prenotazione.ts';
import { CVDB } from '../documents/registry.ts';
import { isCount } from '../rules/booking.ts';
import { databaseOf, sql } from './sql.ts';

/** Pieces that members are getting at this moment. */
interface Reservation {
  readonly code: string;
  readonly item: string;
  readonly pieces: number;
}
const reservations = new Set<Reservation>();
const counting = new Single();

/** Between a look at the reservations and one at the stored bookings, none may pass from there to here. */
function* alone<T>(work: () => Waiting<T>): Waiting<T> {
  while (counting.running) yield* counting.ended();
  return yield* counting.run(work());
}

/**
 * An item with the pieces that are left for a new booking. It keeps those that it wants until its transaction has ended:
 * that waits for the member's letter, and others wait for neither.
 */
export const offeredItem = (app: Session, booking: Prenotazione): Waiting<Merchandising | null> =>
  alone(function* () {
    const { Codice: code, IDMerchandising: item, Quantita } = booking;
    const offer = yield* CVDB.Merchandising.loadByKey(app, { Codice: item });
    if (!offer) return null;
    const others = [...reservations].filter((other) => other.item === item);
    const [stored] = yield* sql<{ pieces: number | null }>(
      app,
      'select sum(Quantita) as pieces from Prenotazione where IDMerchandising = $1 and Codice <> all($2)',
      item,
      others.map((other) => other.code),
    );
    const reserved = others.reduce((sum, { pieces }) => sum + pieces, 0);
    offer.Disponibilita = (offer.NumeroPezzi ?? 0) - (stored?.pieces ?? 0) - reserved;
    if (isCount(Quantita) && Quantita! <= offer.Disponibilita) {
      const reservation = { code, item, pieces: Quantita! };
      reservations.add(reservation);
      const release = alone(function* () {
        yield* [];
        reservations.delete(reservation);
      });
      databaseOf(app).endTransactionCallback.push(() => run(release, () => {}));
    }
    return offer;
  });

/**
 * Until the transaction ends nobody else counts the item's pieces, or two bookings would miss each other. Whoever also locks
 * a booking does so after this, or two could wait for each other. The lock lets others refer to the row, as bookings do.
 */
export const lockItem = (app: Session, code: string) =>
  sql(app, 'select 1 from Merchandising where Codice = $1 for no key update', code);

/** An item with its booked and its free pieces as they are now. */
export function* countedItem(app: Session, Codice: string): Waiting<Merchandising | null> {
  yield* lockItem(app, Codice);
  const item = yield* CVDB.Merchandising.loadByKey(app, { Codice });
  if (item) yield* count(item);
  return item;
}

function* count(item: Merchandising): Waiting<void> {
  item.Prenotazioni = yield* item.getNumPrenotazioni(item.Codice);
  item.Disponibilita = (item.NumeroPezzi ?? 0) - item.Prenotazioni;
}

/** Whoever changes the number of pieces knows only the bookings from when the editor was opened. */
export function* saveItem(item: Merchandising, { phase }: SaveStep): Waiting<void> {
  const { app, inserted, deleted, Codice, NumeroPezzi } = item;
  if (phase !== 'beforeSave' || inserted || deleted) return;
  if (item.getOriginalValue(CVDB.Merchandising.NumeroPezzi) === NumeroPezzi) return;
  yield* lockItem(app!, Codice);
  yield* count(item);
}
