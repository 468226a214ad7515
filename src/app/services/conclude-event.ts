import { all, type Waiting } from '../../shared/coroutine.ts';
import type { Collection } from '../../server/documents/collection.ts';
import type { Evento } from '../documents/evento.ts';
import { CVDB } from '../documents/registry.ts';
import type { Utente } from '../documents/utente.ts';
import { vltStatoEventi, vltTipoPartecipante } from '../values/club-lists.ts';

/**
 * Whoever is marked has taken part, and nobody else: each gets a new row and one more ride. The rides are counted when the
 * event is stored, so that a failed attempt can be repeated.
 */
export function* concludeEvent(event: Evento, members: Collection<Utente>): Waiting<boolean> {
  const { Partecipanti: rows, Codice: IDEvento } = event;
  const app = event.app!;
  yield* rows.reload();
  for (const row of rows.getLoopCollection()) {
    row.creaMemo = false;
    row.deleted = true;
  }
  const marked = members.getLoopCollection().filter(({ Partecipa }) => Partecipa === true);
  for (const { Codice: IDUtente } of marked) {
    const row = new CVDB.Partecipante(app);
    row.inserted = true;
    Object.assign(row, { IDUtente, IDEvento, Tipo: vltTipoPartecipante.Evento, creaMemo: false });
    rows.add(row);
  }
  const riders = yield* all(marked.map(({ Codice }) => CVDB.Utente.loadByKey(app, { Codice })));
  const missing = riders.indexOf(null);
  if (missing >= 0) throw new Error(`The member ${marked[missing]!.Codice} is not there any more`);

  event.Stato = vltStatoEventi.Effettuato;
  if (!(yield* event.save())) return false;
  for (const rider of riders) {
    rider!.NumGiri = (rider!.NumGiri ?? 0) + 1;
    yield* rider!.save();
  }
  return true;
}
