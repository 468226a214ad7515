import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import type { Merchandising } from '../documents/merchandising.ts';
import { CVDB } from '../documents/registry.ts';
import { sql } from './sql.ts';

/**
 * An item with its booked and its free pieces as they are now. Until the transaction ends nobody else counts it, or two
 * bookings would miss each other. The lock is the one that lets others refer to the row: their bookings hold it that way.
 */
export function* countedItem(app: Session, Codice: string): Waiting<Merchandising | null> {
  yield* sql(app, 'select 1 from Merchandising where Codice = $1 for no key update', Codice);
  const item = yield* CVDB.Merchandising.loadByKey(app, { Codice });
  if (!item) return null;
  item.Prenotazioni = yield* item.getNumPrenotazioni(Codice);
  item.Disponibilita = (item.NumeroPezzi ?? 0) - item.Prenotazioni;
  return item;
}
