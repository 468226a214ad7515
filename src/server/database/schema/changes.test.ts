import { expect, test } from 'vitest';
import { field, table } from '../../../../test/database/schemas.ts';
import { Postgres } from '../drivers/postgres/postgres.ts';
import '../drivers/postgres/schema.ts';
import { SQLite } from '../drivers/sqlite/sqlite.ts';
import type { ForeignKeyJson, SqlCommand } from '../model/schema.ts';

const key: ForeignKeyJson = { name: 'r', t: 'A', dr: 'c', refs: { r: 'ID' } };
const b = table('B', [field('r')], { fks: [key] });

test('a foreign key whose action changes is dropped and made again', () => {
  const list: SqlCommand[] = [];
  expect(new Postgres().modifyFK(list, b, b, { ...key, dr: 'l' }, key)).toBe(true);
  expect(list.map(({ sql }) => sql)).toEqual([
    'alter table B drop constraint B_r',
    'alter table B add constraint B_r foreign key (r) references A (ID) on delete set null',
  ]);
});

test('a change that needs a new table answers false and appends nothing', () => {
  const list: SqlCommand[] = [];
  expect(new SQLite().dropField(list, b, field('r'))).toBe(false);
  expect(list).toEqual([]);
});

test('a new table has its foreign keys only where its statement holds them', () => {
  expect(new SQLite().createTable([], b).fks).toEqual([key]);
  expect(new Postgres().createTable([], b).fks).toBeUndefined();
});
