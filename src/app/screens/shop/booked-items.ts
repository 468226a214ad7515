import type { Waiting } from '../../../shared/coroutine.ts';
import type { ElementOf } from '../../../server/core/ui/definition.ts';
import type { Merchandising } from '../../documents/merchandising.ts';
import type { Prenotazione } from '../../documents/prenotazione.ts';
import { CVDB } from '../../documents/registry.ts';
import type { ClubSession } from '../../session.ts';

/** Bookings in a list, each with the name and the picture of what is booked. */

export type BookedItems = ReadonlyMap<string, Merchandising>;

/** Loads at once what all these bookings are about. */
export function* bookedItems(app: ClubSession, bookings: readonly Prenotazione[]): Waiting<BookedItems> {
  if (!bookings.length) return new Map();
  const Codice = [...new Set(bookings.map(({ IDMerchandising }) => IDMerchandising))];
  const items = yield* CVDB.Merchandising.loadCollection(app, { Codice });
  return new Map(items.getLoopCollection().map((item) => [item.Codice, item]));
}

type Text = ElementOf<{ class: 'IonText' }>;

interface BookingRow {
  name: Text;
  price: Text;
  size: Text;
  picture: ElementOf<{ class: 'IonThumbnail' }>;
}

export function showBooking(
  app: ClubSession,
  booking: Prenotazione,
  items: BookedItems,
  row: BookingRow,
): void {
  const item = items.get(booking.IDMerchandising);
  row.name.innerText = item?.NomeProdotto ?? '';
  row.price.innerText = `€ ${CVDB.Utils.formatNumber(app, booking.Totale)}`;
  const size = `N. ${booking.Quantita ?? 0} Taglia ${booking.Taglia ?? ''}`;
  row.size.innerText = [size, booking.Nota].filter(Boolean).join(' - ');
  row.picture.src = CVDB.Utils.getFoto(app, item?.Foto1);
}
