import type { Waiting } from '../../../shared/coroutine.ts';
import type { Merchandising } from '../../documents/merchandising.ts';
import { CVDB } from '../../documents/registry.ts';
import type { ClubScreen } from '../screen.ts';

/** Opens an item with the member's booking. When nobody knows whether there is one, nothing opens: it would be booked again. */
export function* openItem(screen: ClubScreen, gadget: Merchandising): Waiting<void> {
  const own = { IDMerchandising: gadget.Codice, IDUtente: screen.member.Codice };
  const bookings = yield* CVDB.Prenotazione.loadCollection(screen.app, own);
  const [prenot, other] = bookings.getLoopCollection();
  screen.push('MercandisingDettaglio', prenot && !other ? { gadget, prenot } : { gadget });
}
