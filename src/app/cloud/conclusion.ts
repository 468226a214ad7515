import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import { CVDB } from '../documents/registry.ts';
import { vltStatoEventi, vltTipoPartecipante } from '../values/club-lists.ts';
import { lockMembers, sql, together } from './sql.ts';

/**
 * Whoever is named has taken part, and nobody else: each gets a new row and one more ride. Whoever has lost the answer asks
 * a second time without knowing it; then the event counts only for those who come in addition.
 */
export const concludi = (
  app: Session,
  evento: string,
  bikers: string[],
  nota: string | null,
  again: boolean,
): Waiting<boolean> =>
  together(app, function* () {
    yield* sql(app, 'select 1 from Eventi where Codice = $1 for update', evento); // nobody joins meanwhile
    const event = yield* CVDB.Evento.loadByKey(app, { Codice: evento });
    if (!event) return false;
    const rows = event.Partecipanti;
    yield* rows.load();
    const former = rows.getLoopCollection();
    const isCounted = event.Stato === vltStatoEventi.Effettuato && !again;
    const counted = isCounted ? former.map(({ IDUtente }) => IDUtente) : [];
    for (const row of former) row.deleted = true;
    const riders = [...new Set(bikers)];
    for (const IDUtente of riders) {
      const row = new CVDB.Partecipante(app);
      row.inserted = true;
      Object.assign(row, { IDUtente, IDEvento: evento, Tipo: vltTipoPartecipante.Evento, creaMemo: false });
      rows.add(row);
    }
    Object.assign(event, { Stato: vltStatoEventi.Effettuato, Annotazione: nota });
    if (!(yield* event.save())) return false;
    const others = riders.filter((rider) => !counted.includes(rider));
    yield* lockMembers(app, others);
    yield* sql(app, 'update Utenti set NumGiri = coalesce(NumGiri, 0) + 1 where Codice = any($1)', others);
    return true;
  });
