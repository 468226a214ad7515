import type { Waiting } from '../../../shared/coroutine.ts';
import { raise } from '../../../shared/waiting-methods.ts';
import type { ResyncClass, ResyncRequired } from '../../../shared/wire/document-command.ts';
import { log } from '../../core/process/log.ts';
import { DataMap } from '../../datamap/datamap.ts';
import { PagingModes } from '../../datamap/paging.ts';
import { Collection } from '../../documents/collection.ts';
import { Document } from '../../documents/document.ts';
import type { DocumentProperty } from '../../documents/schema.ts';
import { loadTypes } from '../../documents/types.ts';
import { phoneGate } from '../phone-gate.ts';
import type { SyncDO } from './sync-do.ts';

/** The cloud's side of whole classes that phones get anew. */

export const serviceDisabled = 'Sync service is disabled';

function checkService({ sync }: SyncDO): void {
  if (sync.serviceDisabled) throw new Error(serviceDisabled);
}

/** True when changes that the phone lacks may be gone. */
export function* isResyncRequired(plugin: SyncDO, { lastId, ts }: ResyncRequired): Waiting<boolean> {
  checkService(plugin);
  try {
    yield* plugin.deleteExpiredMessages();
  } catch (error) {
    // A database that only reads keeps them all, and the phone can still have them.
    log('WARN', `Expired changes stay: ${String(error)}`, 'SyncDO.handleResyncRequired');
  }
  const found = yield* plugin.sync.loadMessages(plugin.id, { fromId: lastId, toId: lastId });
  // Number 1 is no change: the phone came before the first one, and those that followed may have expired.
  const isOld = lastId === 1 && !(ts && Date.now() - ts.getTime() < plugin.maxAge * 86_400_000);
  const options = { resync: !found.length || isOld };
  try {
    yield* raise(plugin, 'onResyncRequired', options);
  } catch (error) {
    plugin.fireOnError({ error });
  }
  return options.resync;
}

/** The rows behind a document, by their keys. */
export function* loadNextPage(plugin: SyncDO, { dna }: ResyncClass): Waiting<DataMap<any>> {
  checkService(plugin);
  const { app, docToSync } = plugin;
  const { className, pks } = Document.parseDNA(dna);
  if (!docToSync.includes(className)) throw new Error(`${className} is not kept on phones`);
  const last = yield* Document.loadByDNA(app, dna, { skipLoad: true });
  const example = new last.class(app);
  const options = {
    skip: false,
    collection: new Collection<any>(app),
    ...(pks.length ? { lastDoc: last } : {}),
  };
  yield* raise(example, 'onResyncClient', options);
  const { collection: page } = options;
  if (options.skip) {
    page.partial = page.partial === true;
    page.rowTemplate ??= example;
  } else {
    yield* loadRows(plugin, page, example, pks.length ? last : undefined);
    page.partial = true;
  }
  yield* hideInPage(plugin, page);
  return asRows(page);
}

function* loadRows(
  { sync }: SyncDO,
  page: Collection<any>,
  example: Document,
  last: Document | undefined,
): Waiting<void> {
  const { className, properties } = example.schema;
  const keys = properties.filter(({ pk }) => pk).map(({ name }) => name);
  if (!keys.length) throw new Error(`Unable to synchronize class ${className} without primary keys`);
  const { maxMessages: pageSize } = sync;
  const options = yield* phoneGate.load(example, {
    loadType: loadTypes.loadCollection,
    useQBE: true,
    pagingMode: PagingModes.keyset,
    pageSize,
    page: last ? 1 : 0,
    orderBy: keys.map((name) => ({ [name]: 'asc' })),
    ...(last && { lastRow: Object.fromEntries(keys.map((name) => [name, last.getProp(name) as unknown])) }),
  });
  yield* example.loadCollectionByExample(page, options);
  if (last) page.rows = page.rows.slice(pageSize);
}

/** Values that the phone's member may not see are left out of every answer. */
function* hideInPage({ app }: SyncDO, page: Collection<any>): Waiting<void> {
  const replacer = yield* phoneGate.hiding(app);
  if (!replacer) return;
  for (const doc of page.getLoopCollection() as Document[]) {
    for (const { name } of doc.schema.properties) {
      const attribute = { name, value: doc.getProp(name) as unknown };
      replacer(doc, attribute, {});
      doc.setProp(name, attribute.value);
    }
  }
}

/** The rows as plain ones, with the columns of the class's own table alone. */
function asRows(page: Collection<any>): DataMap<any> {
  const { columns } = page.schema!;
  for (const [name, column] of Object.entries(columns)) {
    if (!(column as DocumentProperty).isMaster()) delete columns[name];
  }
  Object.values(columns).forEach((column, index) => (column.index = index));
  const { app, query, schema, rows, partial, elapsedTimes } = page;
  return Object.assign(new DataMap<any>(), { app, _query: query, schema, rows, partial, elapsedTimes });
}
