import { expect, test } from 'vitest';
import { pending, write } from '../../../../../test/database/club.ts';
import { field, index, table } from '../../../../../test/database/schemas.ts';
import { databaseSession } from '../../../../../test/database/session.ts';
import { useDatabase } from '../../../../../test/setup/database.ts';
import { outcome } from '../../../../../test/setup/waiting.ts';
import type { ForeignKeyJson, TableJson } from '../../model/schema.ts';
import { standardCatalog } from '../../schema/catalog.ts';
import { addSchemaDriver } from '../../schema/driver.ts';
import { standardDdl } from '../../schema/statements.ts';
import { ddl } from './ddl.ts';
import { Postgres } from './postgres.ts';

/** PostgreSQL as if it kept each change of the schema at once, as other databases do. */
class Keeping extends Postgres {
  static override readonly dialect = { ...Postgres.dialect, keepsSchemaChanges: true };
  override getDBClass(): typeof Keeping {
    return Keeping;
  }
}
addSchemaDriver(Keeping.dialect, {
  ddl: {
    ...ddl,
    storeSchema: (db, schema, isThere) => standardDdl.storeSchema(db, schema, isThere).slice(isThere ? 1 : 0),
  },
  catalog: {
    ...standardCatalog,
    indexes: 'select indexname as name from pg_indexes where schemaname = @1 and tablename = @2',
  },
});

const place = useDatabase();
function open(tables: TableJson[]): Keeping {
  const db = Object.assign(new Keeping(databaseSession()), { schema: { name: 'DBKept', tables } });
  db.setOptions(place.url);
  return db;
}

const r = field('r', { datatype: 'i' });
const key = (t: string): ForeignKeyJson => ({ id: 'r', name: 'r', t, dr: 'c', refs: { r: 'ID' } });
const was = [
  table('A', [field('x'), field('y')], { indexes: [index()] }),
  table('B', [r], { fks: [key('A')] }),
  table('Gone', []),
];
/** Two tables and two fields exchange their names, and there is a bit of everything else. */
const now = [
  table(
    'A',
    [field('x', { name: 'y' }), field('y', { name: 'x' }), field('z', { datatype: 'dt', notn: true })],
    {
      name: 'B',
      indexes: [index({ name: 'iy', un: true })],
    },
  ),
  table('B', [{ ...r, maxlen: 10 }], { name: 'A', fks: [key('B')] }),
  table('New', []),
];

test('an update that is cut off anywhere is finished by the next one', async () => {
  let cuts = 0;
  for (let isCut = true; isCut;) {
    await write(open([]), 'drop schema public cascade; create schema public');
    await outcome(open(was).updateSchema());
    await write(open(was), "insert into A values (1, 'x', 'y'); insert into B values (1, 1)");

    const db = open(now);
    const run = db._executeSQL.bind(db);
    let left = cuts;
    db._executeSQL = async (client, sql, readOnly, parameters) => {
      if (left < 0) throw new Error('cut');
      const result = await run(client, sql, readOnly, parameters);
      if (!readOnly && !sql.includes('z_schema') && left-- === 0) throw new Error('cut'); // it is not noted
      return result;
    };
    isCut = await outcome(db.updateSchema()).then(
      () => false,
      () => true,
    );
    if (isCut) cuts++;
    await outcome(open(now).updateSchema());
    expect(await pending(open(now))).toEqual([]);
    const { rows } = await outcome(
      open(now).executeSQL('select B.y, B.x, A.r from A join B on A.r = B.ID', true),
    );
    expect([cuts, rows]).toEqual([cuts, [{ y: 'x', x: 'y', r: 1 }]]);
  }
  expect(cuts).toBeGreaterThan(10);
});
