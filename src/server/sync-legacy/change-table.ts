import type { Waiting } from '../../shared/coroutine.ts';
import { failureText } from '../../shared/failure-text.ts';
import { allOrNothing } from '../core/all-or-nothing.ts';
import { compareValues } from '../core/locale/compare.ts';
import { DataTypes } from '../core/locale/datatypes.ts';
import { classNameOf } from '../core/namespace.ts';
import type { Database } from '../database/database.ts';
import type { Row, RowSchema } from '../database/model/query.ts';
import type { Document } from '../documents/document.ts';
import type { DocumentProperty } from '../documents/schema.ts';
import { isChanged } from '../documents/state.ts';
import { Xml } from '../fs/xml.ts';
import { isOfClass } from './dna.ts';
import { changeElement, type Bookmark, type PendingChange } from './request.ts';
import type { SyncVessany } from './service.ts';
import * as trace from './trace.ts';
import { valueToString } from './values.ts';

/**
 * The local table of changes that the server doesn't have yet, ZZ_SYNC. Its first row is no change: it keeps how far the
 * last exchange came.
 */

/** What an app may set on a document for the older synchronization. */
declare module '../documents/document.ts' {
  interface Document {
    /** To whom the document belongs. */
    do_domain?: string;
    /** Properties whose values never travel. */
    do_dontSync?: readonly string[];
    /** Changes are recorded, but not sent. */
    suspendSync?: boolean;
  }
}

const statements = {
  find: "select name from sqlite_master where type = 'table' and name = 'ZZ_SYNC'",
  create:
    'create table if not exists ZZ_SYNC (ID integer primary key autoincrement not null, DNA varchar(1000) not null, ' +
    'STATUS varchar(1) not null, DOCDOM varchar(200), CONTENT varchar(10000), ' +
    "TS datetime default (datetime('now', 'localtime')))",
  start: "insert or ignore into ZZ_SYNC (ID, DNA, STATUS, TS) values (1, '0', '.', null)",
  add: 'insert into ZZ_SYNC (DNA, STATUS, DOCDOM, CONTENT) values (?, ?, ?, ?)',
  count: 'select count(*) as ID from ZZ_SYNC where ID > 1',
  last: 'select max(ID) as ID from ZZ_SYNC',
  bookmark: "select DNA, DOCDOM, CONTENT, TS from ZZ_SYNC where ID = 1 and STATUS = '.'",
  keep: "insert or replace into ZZ_SYNC (ID, STATUS, DNA, DOCDOM, CONTENT, TS) values (1, '.', ?, ?, ?, ?)",
  pending:
    "select ID, DNA, STATUS, CONTENT from ZZ_SYNC where STATUS not in ('.', '0', '1', '2') order by ID",
  clear: "delete from ZZ_SYNC where STATUS not in ('.', '0', '1', '2') and ID <= ?",
} as const;

const columns: RowSchema = {
  columns: {
    ID: { datatype: DataTypes.INT },
    DNA: { datatype: DataTypes.VARCHAR },
    STATUS: { datatype: DataTypes.VARCHAR },
    DOCDOM: { datatype: DataTypes.VARCHAR },
    CONTENT: { datatype: DataTypes.VARCHAR },
    TS: { datatype: DataTypes.DATETIME },
  },
};

function* read(store: Database, sql: string): Generator<unknown, Row[], any> {
  const result = yield* store.runSQL(sql, true);
  return result.rows.map((_, i) => store.getRow(result, i, columns));
}

// ---- The table ----

/** True when the table stands. Only then is that remembered, and only when it can't go with a transaction any more. */
export function* checkTables(
  service: SyncVessany,
  store: Database | undefined = service.dataStore,
): Generator<unknown, boolean, any> {
  if (service.tablesAlreadyChecked) return true;
  const { app } = service;
  if (!store) {
    trace.exception(app, 'CheckTables', { 'Error message': 'No data store specified' });
    return false;
  }
  // Elsewhere the look-up would fail, and with it the transaction in which a document is being saved.
  if (classNameOf(store.getDBClass()) !== 'SQLite') {
    trace.exception(app, 'CheckTables', { 'Error message': 'The data store is no SQLite database' });
    return false;
  }
  try {
    // The table never stands without its first row: a change would take its place.
    yield* allOrNothing(store, function* () {
      if ((yield* store.runSQL(statements.find, true)).rows.length) return;
      yield* store.runSQL(statements.create, false);
      yield* addFirstRow(service, store);
    });
  } catch {
    return false; // the trace has the database's error
  }
  const remember = (committed: boolean): void => {
    if (committed) service.tablesAlreadyChecked = true;
  };
  if (store.isInTransaction()) store.endTransactionCallback.push(remember);
  else remember(true);
  return true;
}

function* addFirstRow({ app }: SyncVessany, store: Database): Generator<unknown, void, any> {
  try {
    yield* store.runSQL(statements.start, false);
  } catch (error) {
    const reason = failureText(error);
    app.dttobj.addWarning('', `SyncVessany.CheckTables: ZZ_SYNC is not creatable ${reason}`);
    throw error;
  }
}

/** What the table tells; null when there is none. */
function* ask<T>(
  service: SyncVessany,
  question: (store: Database) => Waiting<T>,
): Generator<unknown, T | null, any> {
  if (!(yield* service.checkTables())) return null;
  try {
    return yield* question(service.dataStore!);
  } catch {
    return null; // the trace has the database's error
  }
}

export const lastSynchronization = (service: SyncVessany): Waiting<Date | null> =>
  ask(service, function* (store) {
    return (yield* readBookmark(store)).ts;
  });
export const variationNumber = (service: SyncVessany): Waiting<number | null> =>
  ask(service, function* (store) {
    return (yield* read(store, statements.count))[0]!['ID'] as number;
  });

// ---- Recording ----

/** Whether the document, or one above it, came from the server. Saving it is no news for that. */
const isReceived = (doc: Document | null | undefined): boolean =>
  doc ? doc.isSynchronizing() || isReceived(doc.parent) : false;

/** During an exchange the app goes on saving documents of its own, and these have to be recorded. */
const isSilent = ({ dontAddVariations, isSynchronizing }: SyncVessany, doc: Document): boolean =>
  dontAddVariations && (!isSynchronizing || isReceived(doc));

const suspended = { I: '0', U: '1', D: '2' } as const;

/** Gives the number of rows written; nothing when there was nothing to record. */
export function* addVariation(
  service: SyncVessany,
  doc: Document,
): Generator<unknown, number | undefined, any> {
  if (isSilent(service, doc) || !isChanged(doc)) return undefined;
  const { dataStore } = service;
  const isSameDatabase = dataStore !== undefined && doc.getDataModel() === dataStore.schema.name;
  const store = isSameDatabase ? doc.dataStore! : dataStore;
  if (!(yield* checkTables(service, store))) return undefined;
  const status = doc.inserted ? 'I' : doc.deleted ? 'D' : 'U';
  const content = status === 'D' ? '' : service.getContent(doc);
  if (!content && status !== 'D') return undefined;
  const row = [
    service.getCompleteDNA(doc),
    doc.suspendSync ? suspended[status] : status,
    service.getDomain(doc) ?? null,
    content,
  ];
  const write = (): ReturnType<Database['runSQL']> => store!.runSQL(statements.add, false, row);
  if (isSameDatabase) return (yield* write()).rowsAffected;
  // No transaction holds both databases, and a change that is rolled back must not reach the server.
  doc.afterCommit(function* () {
    yield* write();
  });
  return 1;
}

/** Whether a property's values are exchanged with the server. */
export const travels = (doc: Document, { name, synchronize }: DocumentProperty): boolean =>
  synchronize === true && !doc.do_dontSync?.includes(name);

/** What has changed, as an empty XML element; of a new document everything. */
export function contentOf({ app, optLockList }: SyncVessany, doc: Document): string {
  const { schema, inserted } = doc;
  const hasOldValues = optLockList.includes(schema.className);
  const attributes: Record<string, string> = {};
  for (const property of schema.properties) {
    const { name, tag, pk, datatype } = property;
    if (!travels(doc, property)) continue;
    const [value, old] = [doc.getProp(name) as unknown, doc.getOriginalValue(name) as unknown];
    if (!inserted && compareValues(value, old)) continue;
    if (pk && !inserted) throw new Error('Cannot sync a primary key change');
    const known = tag || name;
    attributes[known] = valueToString(value);
    if (hasOldValues && datatype !== DataTypes.BLOB) attributes[`${known}_old`] = valueToString(old);
  }
  if (!Object.keys(attributes).length) return '';
  return Xml.stringify(app, { do: { $: attributes } }, { headless: true });
}

// ---- The exchange's side ----

/** What the next request has to say, and up to which row the changes are in it. */
export interface Outbox {
  bookmark: Bookmark;
  changes: string;
  last: number;
}

/** Reads in a transaction: what others have not committed yet is seen outside of one, and may never come to be. */
export const readOutbox = (service: SyncVessany, store: Database, withChanges: boolean): Waiting<Outbox> =>
  allOrNothing(store, function* () {
    const bookmark = yield* readBookmark(store);
    const changes = withChanges ? yield* readChanges(service, store) : '';
    const last = (yield* read(store, statements.last))[0]!['ID'] as number;
    return { bookmark, changes, last };
  });

function* readBookmark(store: Database): Generator<unknown, Bookmark, any> {
  const [row] = yield* read(store, statements.bookmark);
  const { DNA = '0', DOCDOM, CONTENT, TS } = row ?? {};
  return {
    from: DNA as string,
    dom: (DOCDOM ?? '') as string,
    lastdoc: (CONTENT ?? '') as string,
    ts: (TS ?? null) as Date | null,
  };
}

/** The pending changes as elements of a request. Those of classes that come whole anyway are left out. */
export function* readChanges(
  { classToResync }: SyncVessany,
  store: Database,
): Generator<unknown, string, any> {
  const changes = (yield* read(store, statements.pending)).map(
    ({ ID, DNA, STATUS, CONTENT }) =>
      ({ id: ID, dna: DNA, status: STATUS, content: CONTENT ?? '' }) as PendingChange,
  );
  return changes
    .filter(({ dna }) => !isOfClass(dna, classToResync))
    .map(changeElement)
    .join('');
}

/** The server has answered: the next request begins where this one ended. */
export function* moveOn(
  store: Database,
  bookmark: { [N in keyof Bookmark]: Bookmark[N] | null },
  last: number,
): Generator<unknown, void, any> {
  const { from, dom, lastdoc, ts } = bookmark;
  yield* store.runSQL(statements.keep, false, [from, dom, lastdoc, store.forSql(ts, DataTypes.DATETIME)]);
  yield* store.runSQL(statements.clear, false, [last]);
}
