import type { Waiting } from '../../../shared/coroutine.ts';
import { CVDB } from '../../documents/registry.ts';
import type { ClubScreen } from '../screen.ts';

/** Opens the list of those who have something to collect. */
export function* chooseReceiver(screen: ClubScreen): Waiting<void> {
  const coll = yield* CVDB.Utente.getBikersConsegna(screen.app);
  screen.push('Bikers', { coll, consegna: true });
}
