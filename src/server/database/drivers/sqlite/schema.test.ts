import { expect, test } from 'vitest';
import { read, write } from '../../../../../test/database/rows.ts';
import { describeSchemaChanges, field, table } from '../../../../../test/database/schemas.ts';
import { databaseSession } from '../../../../../test/database/session.ts';
import { useSQLite } from '../../../../../test/setup/sqlite.ts';
import { outcome } from '../../../../../test/setup/waiting.ts';
import type { FieldJson, SchemaJson } from '../../model/schema.ts';
import { SQLite } from './sqlite.ts';

useSQLite();
const open = (schema: SchemaJson): SQLite => Object.assign(new SQLite(databaseSession()), { schema });
describeSchemaChanges(open);

test('a table that is built anew keeps the rows that refer to it', async () => {
  const b = table('B', [field('r', { datatype: 'i' })], {
    fks: [{ name: 'r', t: 'A', dr: 'c', refs: { r: 'ID' } }],
  });
  const schemaOf = (more: Partial<FieldJson>): SchemaJson => ({
    name: 'DBRebuilt',
    tables: [table('A', [field('x', more)]), b],
  });
  const db = open(schemaOf({}));
  await outcome(db.updateSchema());
  await write(db, 'insert into A values (1, 7)');
  await write(db, 'insert into B values (1, 1)');
  await outcome(open(schemaOf({ datatype: 'i' })).updateSchema());
  expect(await read(db, 'B', { r: 'i' })).toEqual([{ r: 1 }]);
});
