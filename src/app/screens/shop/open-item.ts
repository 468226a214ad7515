import type { Waiting } from '../../../shared/coroutine.ts';
import type { Merchandising } from '../../documents/merchandising.ts';
import { CVDB } from '../../documents/registry.ts';
import { vlStatoPrenotazione } from '../../values/club-lists.ts';
import type { ClubScreen } from '../screen.ts';

/**
 * Opens an item with the member's booking; whoever has collected it may want another one. When nobody knows whether there is a
 * booking, nothing opens: it would be booked again.
 */
export function* openItem(screen: ClubScreen, gadget: Merchandising): Waiting<void> {
  const { Prenotato: Stato } = vlStatoPrenotazione;
  const own = { IDMerchandising: gadget.Codice, IDUtente: screen.member.Codice, Stato };
  const bookings = yield* CVDB.Prenotazione.loadCollection(screen.app, own);
  const [prenot, other] = bookings.getLoopCollection();
  screen.push('MercandisingDettaglio', prenot && !other ? { gadget, prenot } : { gadget });
}
