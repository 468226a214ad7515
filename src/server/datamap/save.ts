import type { Waiting } from '../../shared/coroutine.ts';
import { compareValues } from '../core/locale/compare.ts';
import type { Database } from '../database/database.ts';
import type { JsonQuery, Row } from '../database/model/query.ts';
import type { AnyMap, DataMap } from './datamap.ts';
import type { DataRow } from './row.ts';
import { hook } from './rows.ts';
import { takeStoredValues } from './statements.ts';

/** Writes the changed rows of a data map, one statement each, in the order of its rows. */

export interface SaveOptions {
  /** For this save only. */
  dataStore?: Database | undefined;
  [more: string]: unknown;
}

interface Statement {
  before: 'beforeInsert' | 'beforeUpdate' | 'beforeDelete';
  after: 'afterInsert' | 'afterUpdate' | 'afterDelete';
  query(this: void, row: DataRow): JsonQuery | null;
}

const inserting: Statement = {
  before: 'beforeInsert',
  after: 'afterInsert',
  query: (row) => row.getInsertQuery(),
};
const updating: Statement = {
  before: 'beforeUpdate',
  after: 'afterUpdate',
  query: (row) => row.getUpdateQuery(),
};
const deleting: Statement = {
  before: 'beforeDelete',
  after: 'afterDelete',
  query: (row) => row.getDeleteQuery(),
};

export function* save(map: AnyMap, { dataStore }: SaveOptions): Waiting<boolean> {
  const own = map._dataStore;
  if (dataStore) map.dataStore = dataStore;
  /** The row that is being saved, for whoever hears of an error. */
  const at: { row?: DataRow | undefined } = {};
  try {
    try {
      yield* saveRows(map, at);
    } finally {
      if (dataStore) map.dataStore = own;
    }
    return true;
  } catch (error) {
    map.onError(error, { source: 'save', row: at.row });
    return false;
  }
}

function* saveRows(map: AnyMap, at: { row?: DataRow | undefined }): Waiting<void> {
  const { query } = map;
  if (typeof query !== 'object' || query?.type !== 's' || !query.from?.length || query.received) {
    throw new Error('Datamap not updatable');
  }
  let saved = false;
  let place = 0;
  for (;;) {
    place = nextChange(map, place);
    if (place < 0) break;
    const row = (at.row = map.rows[place] as DataRow);
    if (!saved) yield* hook(map, 'beforeSave');
    saved = true;
    yield* saveRow(map, row);
  }
  if (saved) {
    at.row = map.rows.at(-1) as DataRow | undefined;
    yield* hook(map, 'afterSave');
  }
}

/** The next changed row from a place on, or one before it: hooks may change rows anywhere. */
function nextChange({ rows }: DataMap, from: number): number {
  for (let place = from; place < rows.length; place++) if (rows[place]?.isModified()) return place;
  return rows.findIndex((row) => row?.isModified());
}

function* saveRow(map: AnyMap, row: DataRow): Waiting<void> {
  const statement = row.deleted ? deleting : row.inserted ? inserting : updating;
  const skipped = (yield* hook<boolean>(map, statement.before, row)) === true;
  const since = skipped ? {} : yield* write(map, row, statement);
  yield* hook(map, statement.after, row);
  if (statement === deleting && row.deleted) return map.remove(row);
  row.setOriginal();
  for (const name in since) row.setOriginalValue(name, since[name]);
  if (statement === deleting && !skipped) row.inserted = true; // that was taken back, and the table has it no more
}

/** Gives the stored values of what is another one by now: people go on with the row meanwhile. */
function* write(map: AnyMap, row: DataRow, statement: Statement): Waiting<Row> {
  const store = map.dataStore;
  if (store && statement !== deleting) takeStoredValues(row, store);
  const query = statement.query(row);
  if (!query) return {};
  if (!store) throw new Error(`No database for the rows of the data map ${map.name ?? ''}`.trim());
  const written = { ...row.values };
  const parameters: unknown[] = [];
  const sql = store.createSqlStatement(query, parameters);
  const { rowsAffected, insertId } = yield* store.runSQL(sql, false, parameters);
  if (rowsAffected === 0) throw new Error('No record affected');
  const changed = Object.keys(row.values).filter((name) => !compareValues(row.values[name], written[name]));
  const counter = statement === inserting && Number(insertId) > 0 && map.schema?.getAutoincrementColumn();
  if (counter) row.setValue(counter.name, insertId);
  return Object.fromEntries(changed.map((name) => [name, written[name]]));
}
