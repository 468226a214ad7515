import { expect, test } from 'vitest';
import { pending, read, write } from '../../../../../test/database/rows.ts';
import { describeSchemaChanges, field, table } from '../../../../../test/database/schemas.ts';
import { databaseSession } from '../../../../../test/database/session.ts';
import { useDatabase } from '../../../../../test/setup/database.ts';
import { outcome } from '../../../../../test/setup/waiting.ts';
import type { DataType } from '../../model/datatypes.ts';
import type { FieldJson, SchemaJson } from '../../model/schema.ts';
import { Postgres } from './postgres.ts';
import './schema.ts';

const place = useDatabase();

function open(schema: SchemaJson): Postgres {
  const db = Object.assign(new Postgres(databaseSession()), { schema });
  db.setOptions(place.url);
  db.createDb = function* () {};
  return db;
}

describeSchemaChanges(open);

const uuid = '6f9619ff-8b86-4011-b42d-00c04fc964ff';

/** From one type to another: a value before as SQL, and after. */
const conversions: [Partial<FieldJson>, Partial<FieldJson>, string, unknown][] = [
  [{ datatype: 'vc' }, { datatype: 'i' }, "'7'", 7],
  [{ datatype: 'i', defval: '1' }, { datatype: 'vc', defval: 'a' }, '7', '7'],
  [{ datatype: 'b', defval: 'true' }, { datatype: 'vc', maxlen: 1 }, 'true', '1'],
  [{ datatype: 'b' }, { datatype: 'i' }, 'null', null],
  [{ datatype: 'dt' }, { datatype: 'i', maxlen: 10 }, "'1970-01-02T00:00:00Z'", 86400],
  [{ datatype: 'i' }, { datatype: 'dt' }, '86400', new Date('1970-01-02T00:00:00Z')],
  [{ datatype: 'i', maxlen: 1 }, { datatype: 'b' }, '2', true],
  [{ datatype: 'vc', maxlen: 5 }, { datatype: 'vc' }, "'abc'", 'abc'],
  [{ datatype: 'cl' }, { datatype: 'vc', maxlen: 3 }, "'abc'", 'abc'],
  [{ datatype: 'id' }, { datatype: 'vc', maxlen: 36 }, `'${uuid}'`, uuid],
  [{ datatype: 'vc' }, { datatype: 'id' }, `'${uuid}'`, uuid],
  [{ datatype: 'i' }, { datatype: 'ai' }, '-3', -3],
  [{ datatype: 'i', defval: '0' }, { datatype: 'ai' }, '7', 7],
  [{ datatype: 'vc' }, { datatype: 'ai' }, "'7'", 7],
  [{ datatype: 'ai' }, { datatype: 'ai', maxlen: 12 }, '7', 7],
  [{ datatype: 'ai', maxlen: 6 }, { datatype: 'ai', maxlen: 9 }, '7', 7],
  [{ datatype: 'ai' }, { datatype: 'i' }, '7', 7],
];

test.each(conversions)('%j becomes %j', async (was, now, before, after) => {
  const schemaOf = (type: Partial<FieldJson>): SchemaJson => ({
    name: 'DBTypes',
    tables: [table("Dell'età", [field('x', type)])],
  });
  const old = open(schemaOf(was));
  await outcome(old.updateSchema());
  const name = old.quote("Dell'età");
  await write(old, `insert into ${name} values (1, ${before})`);
  const db = open(schemaOf(now));
  await outcome(db.updateSchema());
  expect(await pending(db)).toEqual([]);
  expect(await read(db, name, { x: now.datatype as DataType })).toEqual([{ x: after }]);
  if (now.datatype === 'ai') {
    await write(db, `insert into ${name} (ID) values (2)`);
    const first = was.datatype === 'ai' || Number(after) < 1;
    expect(await read(db, name, { x: 'ai' })).toContainEqual({ x: first ? 1 : 8 });
  }
  await outcome(open({ name: 'DBTypes', tables: [] }).updateSchema());
});

test('values become JSON', async () => {
  const names: DataType[] = ['d', 'b', 'da', 'vc'];
  const schemaOf = (typeOf: (name: DataType) => DataType): SchemaJson => ({
    name: 'DBJson',
    tables: [
      table(
        'J',
        names.map((name) => field(name, { datatype: typeOf(name) })),
      ),
    ],
  });
  await outcome(open(schemaOf((name) => name)).updateSchema());
  const db = open(schemaOf(() => 'j'));
  await write(db, `insert into J values (1, 12.5, true, '2024-05-01', '{"a":1}')`);
  await outcome(db.updateSchema());
  const { rows } = await outcome(db.executeSQL('select d, b, da, vc from J', true));
  expect(rows).toEqual([{ d: 12.5, b: true, da: '2024-05-01', vc: { a: 1 } }]);
  await outcome(open({ name: 'DBJson', tables: [] }).updateSchema());
});

test.each<[Partial<FieldJson>, string]>([
  [{ datatype: 'cl' }, "'a long text'"],
  [{ datatype: 'i' }, '1234567'],
])('%j is not cut to fit a short text', async (was, value) => {
  const schemaOf = (type: Partial<FieldJson>): SchemaJson => ({
    name: 'DBShort',
    tables: [table('S', [field('x', type)])],
  });
  await outcome(open(schemaOf(was)).updateSchema());
  const db = open(schemaOf({ datatype: 'vc', maxlen: 6 }));
  await write(db, `insert into S values (1, ${value})`);
  await expect(outcome(db.updateSchema())).rejects.toThrow('too long');
  await outcome(open({ name: 'DBShort', tables: [] }).updateSchema());
});

test('a time that the database has set is found again by its value', async () => {
  const db = open({ name: 'DBTimes', tables: [table('T', [field('x', { datatype: 'dt', defval: 'now' })])] });
  await outcome(db.updateSchema());
  await write(db, 'insert into T (ID) select generate_series(1, 20)');
  const [row] = await read(db, 'T', { x: 'dt' });
  expect(
    (await outcome(db.executeSQL('select ID from T where x = $1', true, [row!['x']]))).rows,
  ).toHaveLength(20);
});
