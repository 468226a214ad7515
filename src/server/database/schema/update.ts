import { allOrNothing } from '../../core/all-or-nothing.ts';
import type { Database } from '../database.ts';
import type { SchemaJson, SqlCommand } from '../model/schema.ts';
import { columnOf } from '../sql/rows.ts';
import { goByStages } from './by-stages.ts';
import { schemaDriverOf } from './driver.ts';
import { planUpdate } from './plan.ts';

/** Brings the database to the schema that its class has, from the one that table z_schema keeps. */
export function* updateSchema(db: Database): Generator<unknown, void, any> {
  try {
    yield* db.createDb();
    const list: SqlCommand[] = [];
    const stored = yield* db.getActualSchema();
    db.updateDatabase(list, db.schema, stored);
    if (!list.length) return;
    if (db.dialect.keepsSchemaChanges) return yield* goByStages(db, stored);
    db.saveZSchema(list, db.schema);
    yield* allOrNothing(db, () => db.executeCommands(list));
  } catch (error) {
    const { message, stack = '' } = error as Error;
    const analytics = db.app?.analytics;
    if (analytics?.enabled) analytics.logException({ msg: message, stack });
    throw error;
  }
}

/** Some databases keep names in capitals. */
const isOwnTable = (name: string): boolean => name.toLowerCase() === 'z_schema';

/** The schema applied last. A database that has none yet counts as empty. */
export function* readStoredSchema(db: Database): Generator<unknown, SchemaJson, any> {
  let rows;
  try {
    // Asked for first: a new database is no error that belongs in the log.
    if (!(yield* db.listTables()).some(isOwnTable)) return {};
    ({ rows } = yield* db.executeSQL('select * from z_schema', true));
  } catch {
    return {}; // when something else is wrong, the statements that follow fail with it
  }
  db.zSchemaExists = true;
  if (!rows.length && db.dialect.keepsSchemaChanges) return {}; // the first update was cut off when it had made the table
  return JSON.parse(String(columnOf(rows[0], 'schema'))) as SchemaJson;
}

/** Empties the database of a phone and builds it again. */
export function* resetSchema(db: Database): Generator<unknown, void, any> {
  if (!db.app?.runsLocally()) {
    db.app?.dttobj?.addWarning('', 'resetSchema ignored because not runsLocally');
    return;
  }
  const tables = (yield* db.listTables()).filter((name) => !isOwnTable(name));
  const present = yield* db.importSchema({ tables });
  const { ddl } = schemaDriverOf(db);
  const found = (present.tables ?? []).map(({ name, indexes }) => ({
    name,
    fields: [],
    indexes: (indexes ?? []).map((index) => ({ ...index, fields: [] })),
  }));
  const list = [...planUpdate(db, ddl, {}, { tables: found }), ...planUpdate(db, ddl, db.schema, {})];
  db.saveZSchema(list, db.schema);
  yield* allOrNothing(db, () => db.executeCommands(list));
  // The tables of stored messages went with the others.
  delete (db.app.sync as { tableChecked?: object } | undefined)?.tableChecked;
}
