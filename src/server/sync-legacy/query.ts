import { DataMap } from '../datamap/datamap.ts';
import type { Row } from '../database/model/query.ts';
import type { Session } from '../core/session/session.ts';
import { ask } from './exchange.ts';
import { tableOf } from './reply.ts';
import { queryRequest } from './request.ts';
import type { SyncVessany } from './service.ts';
import * as trace from './trace.ts';

/** Runs a named command on the server; nothing when the server can't be reached or refuses it. */
export function* query(
  service: SyncVessany,
  command: string,
  parameters: readonly unknown[] | null | undefined,
): Generator<unknown, DataMap | undefined, any> {
  if (!(yield* service.checkSyncServer())) return undefined;
  const { part, item } = yield* ask(service, 'query', queryRequest(service, command, parameters ?? []));
  if (!part || !service.checkResponse(part, 'query')) return undefined;
  const map = service.loadDataMapFromJSON(part);
  trace.addTo(service.app, item, { 'Total rows': map.length });
  return map;
}

export function dataMapOf(app: Session, answer: Row): DataMap {
  const { columns, rows } = tableOf(answer);
  const map = new DataMap();
  map.app = app;
  map.addSchema({ p: columns });
  for (const row of rows) map.add(row, { own: true });
  return map;
}
