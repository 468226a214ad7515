import type { Database } from '../../src/server/database/database.ts';
import type { DataType } from '../../src/server/database/model/datatypes.ts';
import type { Row } from '../../src/server/database/model/query.ts';
import type { SqlCommand } from '../../src/server/database/model/schema.ts';
import '../../src/server/database/schema/operations.ts';
import { outcome } from '../setup/waiting.ts';

export const write = (db: Database, sql: string): Promise<number | undefined> =>
  outcome(db.executeSQL(sql, false, []));

/** Reads columns of a table by their names in the schema. */
export async function read(db: Database, table: string, types: Record<string, DataType>): Promise<Row[]> {
  const names = Object.keys(types);
  const columns = Object.fromEntries(names.map((name) => [name, { datatype: types[name] }]));
  const result = await outcome(
    db.executeSQL(`select ${names.map((name) => db.quote(name)).join()} from ${table} order by 1`, true),
  );
  return result.rows.map((_, i) => db.getRow(result, i, { columns }));
}

/** What an update would do now. */
export async function pending(db: Database): Promise<SqlCommand[]> {
  const list: SqlCommand[] = [];
  db.updateDatabase(list, db.schema, await outcome(db.getActualSchema()));
  return list;
}
