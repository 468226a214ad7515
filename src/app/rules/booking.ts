import type { Merchandising } from '../documents/merchandising.ts';
import type { Prenotazione } from '../documents/prenotazione.ts';
import { emptyFields } from './empty-fields.ts';

type Booking = Readonly<Partial<Prenotazione>>;
type Item = Readonly<Partial<Merchandising>>;

/** Nobody books a part of a thing, or of a seat. */
export const isCount = (value: unknown): boolean => Number.isInteger(value) && (value as number) >= 1;

/** What the member still has to say before the booking can be saved. */
export const missingOfBooking = ({ Taglia, Quantita }: Booking): string[] =>
  emptyFields({ Taglia, Quantità: isCount(Quantita) });

/** Whether there is as much as a new booking wants. What is booked already counts no more. */
export const isAvailable = ({ inserted, Quantita }: Booking, { Disponibilita }: Item): boolean =>
  !inserted || (Quantita ?? 0) <= (Disponibilita ?? 0);

/** What somebody may do who looks at an item with a booking or without. */
export interface BookingRights {
  /** There is something to see. */
  section: boolean;
  buttons: boolean;
  size: boolean;
  quantity: boolean;
}

const cases = {
  new: { section: true, buttons: true, size: true, quantity: true },
  closed: { section: false, buttons: false, size: true, quantity: true }, // staff may open it yet
  own: { section: true, buttons: true, size: true, quantity: false },
  other: { section: true, buttons: false, size: false, quantity: false },
} as const satisfies Record<string, BookingRights>;

export function rightsOnBooking(
  member: string,
  { Prenotabile }: Item,
  booking?: Booking | null,
): BookingRights {
  if (booking) return cases[booking.IDUtente === member ? 'own' : 'other'];
  return cases[Prenotabile === true ? 'new' : 'closed'];
}
