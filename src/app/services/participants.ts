import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import type { Evento } from '../documents/evento.ts';
import { CVDB } from '../documents/registry.ts';
import { vltTipoPartecipante } from '../values/club-lists.ts';

/** Loads `Partecipanti` of all these events at once: one by one, a list of events would ask for each of its rows. */
export function* loadParticipants(app: Session, events: readonly Evento[]): Waiting<void> {
  if (!events.length) return;
  const found = yield* CVDB.Partecipante.loadCollection(app, {
    IDEvento: events.map(({ Codice }) => Codice),
    Tipo: vltTipoPartecipante.Evento,
  });
  const rows = found.getLoopCollection();
  for (const { Codice, Partecipanti } of events) {
    const own = rows.filter(({ IDEvento }) => IDEvento === Codice);
    Partecipanti.clear();
    for (const row of own) Partecipanti.add(row, { takeOwnership: true });
    Partecipanti.loaded = true;
  }
}
