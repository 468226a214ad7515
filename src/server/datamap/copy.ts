import { run, type Resumer, type Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../core/session/session.ts';
import type { AnyMap, DataMap } from './datamap.ts';
import type { DataRow } from './row.ts';

/** Rows taken over from another data map. */

/** The class of a document, whose constructor takes its session. */
export type DocumentClass = new (app: Session) => DataRow;

/** What data maps need of documents' collections, which stand above them. */
export interface DocumentMaps {
  /** An empty collection of the session with a new document of the class as its template. */
  createCollection(app: Session | undefined, documentClass: DocumentClass): AnyMap;
}

export function* copyRows(
  map: AnyMap,
  source: AnyMap,
  { copyQuery = true, clientSort }: { copyQuery?: boolean; clientSort?: boolean } = {},
): Waiting<void> {
  if (copyQuery && source.query) map.query = source.query;
  for (const row of [...source.rows]) if (row) map.add(row);
  map.loaded = true;
  yield* map.fireAfterLoad(clientSort === undefined ? {} : { clientSort });
}

export function toCollection(
  map: AnyMap,
  documentClass: DocumentClass,
  { noWarning }: { noWarning?: boolean },
  done: Resumer<AnyMap> = () => {},
): AnyMap {
  const documents = (map.constructor as typeof DataMap).documents;
  if (!documents) throw new Error('Collections need documents, and nobody has handed them in');
  const collection = documents.createCollection(map.app, documentClass);
  if (!noWarning) warnOfMissingColumn(map, collection);
  run(collection.copyFrom(map), (_, error) => done(collection, error));
  return collection;
}

function warnOfMissingColumn(map: AnyMap, collection: AnyMap): void {
  const present = (map as DataMap).schema?.columns ?? {};
  const wanted = Object.values((collection as DataMap).schema?.columns ?? {});
  const missing = wanted.find(({ name, unbound }) => !unbound && !present[name]);
  if (!missing) return;
  const text = `The datamap to load omits column ${missing.name}. This property will not be valued`;
  map.app?.dttobj.addWarning('', text);
}
