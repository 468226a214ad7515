import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import { Collection } from '../../server/documents/collection.ts';
import { inBatches } from '../documents/batches.ts';
import type { Merchandising } from '../documents/merchandising.ts';
import { CVDB } from '../documents/registry.ts';
import type { TotaleTaglia } from '../documents/totale-taglia.ts';
import { vltTipoPartecipante } from '../values/club-lists.ts';
import { sql } from './sql.ts';

/** What is added up over many rows: people at a meal, pieces of an item. */

const peopleAt = inBatches<number | null>(function* (app, events) {
  const sums = yield* sql<{ event: string; people: number | null }>(
    app,
    `select IDEvento as event, sum(NumeroTT) as people from Partecipanti
      where Tipo = $1 and IDEvento = any($2) group by IDEvento`,
    vltTipoPartecipante.TerzoTempo,
    events,
  );
  return new Map(sums.map(({ event, people }) => [event, people]));
});

/** The events of a list are counted together. */
export function* getNumeroTT(app: Session, codice: string): Waiting<number> {
  return (yield* peopleAt(app, codice)) ?? 0;
}

export function* getNumPrenotazioni({ app }: Merchandising, codice: string): Waiting<number> {
  const sum = 'select sum(Quantita) as pieces from Prenotazione where IDMerchandising = $1';
  const [row] = yield* sql<{ pieces: number | null }>(app!, sum, codice);
  return row?.pieces ?? 0;
}

export function* getTotTaglie({ app }: Merchandising, codice: string): Waiting<Collection<TotaleTaglia>> {
  const sums = yield* sql<Pick<TotaleTaglia, 'Stato' | 'Taglia' | 'Quantita'>>(
    app!,
    `select Stato as "Stato", Taglia as "Taglia", sum(Quantita) as "Quantita" from Prenotazione
      where IDMerchandising = $1 group by Stato, Taglia`,
    codice,
  );
  const totals = new Collection(app, CVDB.TotaleTaglia);
  for (const sum of sums) totals.add(sum);
  totals.loaded = true;
  return totals;
}
