import type { Waiting } from '../../../shared/coroutine.ts';
import type { Session } from '../../../server/core/session/session.ts';
import type { Collection } from '../../../server/documents/collection.ts';
import type { Evento } from '../../documents/evento.ts';
import { CVDB } from '../../documents/registry.ts';
import { loadParticipants } from '../../services/participants.ts';
import { vltStatoEventi } from '../../values/club-lists.ts';

/** The club's events from today on, the next one first. Those that members join come with their participants. */
export function* upcomingEvents(
  app: Session,
  wanted: Partial<Pick<Evento, 'Location' | 'TipoAttivita'>>,
): Waiting<Collection<Evento>> {
  const yesterday = app.locale.today().subtract(1, 'days').format('YYYY-MM-DD');
  const example = { ...wanted, Stato: vltStatoEventi.InCorso, DaData: `>${yesterday}` };
  const events = yield* CVDB.Evento.loadCollection(app, example, { useQBE: true, orderBy: 'DaData' });
  const joined = events.getLoopCollection().filter(({ Prenotabile }) => Prenotabile);
  yield* loadParticipants(app, joined);
  return events;
}
