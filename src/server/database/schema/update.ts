import type { Database } from '../database.ts';
import type { SchemaJson, SqlCommand } from '../model/schema.ts';
import { columnOf } from '../sql/rows.ts';
import { schemaDriverOf } from './driver.ts';
import { planUpdate } from './plan.ts';

/** Brings the database to the schema that its class has, from the one that table z_schema keeps. */
export function* updateSchema(db: Database): Generator<unknown, void, any> {
  try {
    yield* db.createDb();
    const list: SqlCommand[] = [];
    db.updateDatabase(list, db.schema, yield* db.getActualSchema());
    if (!list.length) return;
    db.saveZSchema(list, db.schema);
    yield* runWhole(db, list);
  } catch (error) {
    const { message, stack = '' } = error as Error;
    const analytics = db.app?.analytics;
    if (analytics?.enabled) analytics.logException({ msg: message, stack });
    throw error;
  }
}

/** The schema applied last. A database that has none yet counts as empty. */
export function* readStoredSchema(db: Database): Generator<unknown, SchemaJson, any> {
  let rows;
  try {
    // Asked for first: a new database is no error that belongs in the log.
    if (!(yield* db.listTables()).includes('z_schema')) return {};
    ({ rows } = yield* db.executeSQL('select * from z_schema', true));
  } catch {
    return {}; // when something else is wrong, the statements that follow fail with it
  }
  db.zSchemaExists = true;
  return JSON.parse(String(columnOf(rows[0], 'schema'))) as SchemaJson;
}

/** Runs all statements or none. */
function* runWhole(db: Database, list: SqlCommand[]): Generator<unknown, void, any> {
  yield* db.beginTransaction();
  try {
    yield* db.executeCommands(list);
  } catch (error) {
    try {
      yield* db.rollbackTransaction();
    } catch {
      // The first error says what went wrong.
    }
    throw error;
  }
  yield* db.commitTransaction();
}

/** Empties the database of a phone and builds it again. */
export function* resetSchema(db: Database): Generator<unknown, void, any> {
  if (!db.app?.runsLocally()) {
    db.app?.dttobj?.addWarning('', 'resetSchema ignored because not runsLocally');
    return;
  }
  const tables = (yield* db.listTables()).filter((name) => name !== 'z_schema');
  const present = yield* db.importSchema({ tables });
  const { ddl } = schemaDriverOf(db);
  const found = (present.tables ?? []).map(({ name, indexes }) => ({
    name,
    fields: [],
    indexes: (indexes ?? []).map((index) => ({ ...index, fields: [] })),
  }));
  const list = [...planUpdate(db, ddl, {}, { tables: found }), ...planUpdate(db, ddl, db.schema, {})];
  db.saveZSchema(list, db.schema);
  yield* runWhole(db, list);
  // The tables of stored messages went with the others.
  delete (db.app.sync as { tableChecked?: object } | undefined)?.tableChecked;
}
