import { expect, test } from 'vitest';
import { ddl as postgres } from '../drivers/postgres/ddl.ts';
import { dialect as postgresDialect } from '../drivers/postgres/dialect.ts';
import { ddl as sqlite } from '../drivers/sqlite/ddl.ts';
import { dialect as sqliteDialect } from '../drivers/sqlite/dialect.ts';
import type { DdlContext } from '../model/dialect.ts';
import type { FieldJson, ForeignKeyJson, IndexJson, TableJson } from '../model/schema.ts';
import { planUpdate } from './plan.ts';

const context = (dialect: DdlContext['dialect']): DdlContext => ({
  dialect,
  schema: {},
  getObjDMCode: (table, field) => field ?? table ?? '',
});

/** The statements of an update, each on one line. */
const plans = {
  postgres: (next: TableJson[], previous: TableJson[]) =>
    planUpdate(context(postgresDialect), postgres, { tables: next }, { tables: previous }).map(oneLine),
  sqlite: (next: TableJson[], previous: TableJson[]) =>
    planUpdate(context(sqliteDialect), sqlite, { tables: next }, { tables: previous }).map(oneLine),
};
const oneLine = ({ sql }: { sql: string }): string => sql.replace(/\s*\n\s*/g, ' ');

const id: FieldJson = { id: 'id', name: 'ID', datatype: 'i', pk: true };
const field = (name: string, more: Partial<FieldJson> = {}): FieldJson => ({
  id: name,
  name,
  datatype: 'vc',
  ...more,
});
const key = (name: string, more: Partial<ForeignKeyJson> = {}): ForeignKeyJson => ({
  id: name,
  name,
  t: 'A',
  dr: 'c',
  refs: { [name]: 'ID' },
  ...more,
});
const table = (name: string, fields: FieldJson[], more: Partial<TableJson> = {}): TableJson => ({
  id: name,
  name,
  fields: [id, ...fields],
  ...more,
});
const a = table('A', []);
const index = (more: Partial<IndexJson> = {}): IndexJson => ({ id: 'i', name: 'ix', fields: ['x'], ...more });
const rebuilt = (columns: string, names: string, sources: string): string[] => [
  `create table A_new ( ID integer, ${columns}, primary key (ID) )`,
  `insert into A_new( ID, ${names}) select ID, ${sources} from A`,
  'drop table A',
  'alter table A_new rename to A',
];

interface Case {
  what: string;
  was: TableJson[];
  now: TableJson[];
  postgres: string[];
  sqlite: string[];
}

const cases: Case[] = [
  {
    what: 'nothing has changed',
    was: [a, table('B', [field('r')], { fks: [key('r')], indexes: [index({ fields: ['r'] })] })],
    now: [a, table('B', [field('r')], { fks: [key('r')], indexes: [index({ fields: ['r'] })] })],
    postgres: [],
    sqlite: [],
  },
  {
    what: 'new tables come first, their foreign keys last',
    was: [],
    now: [table('B', [field('r', { datatype: 'i' })], { fks: [key('r')] }), a],
    postgres: [
      'create table B ( ID integer, r integer, primary key (ID) )',
      'create table A ( ID integer, primary key (ID) )',
      'alter table B add constraint B_r foreign key (r) references A (ID) on delete cascade',
    ],
    sqlite: [
      'create table B ( ID integer, r integer, primary key (ID), foreign key (r) references A (ID) on delete cascade )',
      'create table A ( ID integer, primary key (ID) )',
    ],
  },
  {
    what: 'fields with a default are added, and so are fields that may be empty',
    was: [a],
    now: [table('A', [field('x'), field('order', { datatype: 'b', notn: true, defval: 'true' })])],
    postgres: ['alter table A add x text', 'alter table A add "order" boolean not null default true'],
    sqlite: ['alter table A add x text', 'alter table A add "order" boolean not null default(1)'],
  },
  {
    what: 'a required field without a default is filled',
    was: [a],
    now: [
      table('A', [field('x', { datatype: 'dt', notn: true }), field('y', { datatype: 'id', notn: true })]),
    ],
    postgres: [
      'alter table A add x timestamp with time zone',
      "update A set x = '1970-01-01T00:00:00.000Z' where x is null",
      'alter table A alter x set not null',
      'alter table A add y uuid',
      "update A set y = '00000000-0000-0000-0000-000000000000' where y is null",
      'alter table A alter y set not null',
    ],
    sqlite: rebuilt(
      'x datetime not null, y character(36) not null',
      'x, y',
      "STRFTIME('%Y-%m-%dT%H:%M:%fZ','now'), '00000000-0000-0000-0000-000000000000'",
    ),
  },
  {
    what: 'a default that changes with time cannot be added to rows',
    was: [a],
    now: [table('A', [field('x', { datatype: 'dt', defval: 'now' })])],
    postgres: ['alter table A add x timestamp with time zone default NOW()'],
    sqlite: rebuilt(
      "x datetime default(STRFTIME('%Y-%m-%dT%H:%M:%fZ','now'))",
      'x',
      "STRFTIME('%Y-%m-%dT%H:%M:%fZ','now')",
    ),
  },
  {
    what: 'a field gets another name and becomes required',
    was: [table('A', [field('x')])],
    now: [table('A', [field('x', { name: 'user', notn: true })])],
    postgres: [
      'alter table A rename column x to "user"',
      `update A set "user" = '' where "user" is null`,
      'alter table A alter "user" set not null',
    ],
    sqlite: rebuilt('user text not null', 'user', "coalesce(x, '')"),
  },
  {
    what: 'a name goes from one field to another',
    was: [table('A', [field('x')])],
    now: [table('A', [field('new', { name: 'x' }), field('x', { name: 'y' })])],
    postgres: ['alter table A rename column x to y', 'alter table A add x text'],
    sqlite: rebuilt('x text, y text', 'x, y', 'null, x'),
  },
  {
    what: 'other letter case is the same name, unless the name is quoted',
    was: [table('A', [field('x', { name: 'Nome' }), field('y', { name: 'Password' })])],
    now: [table('A', [field('x', { name: 'nome' }), field('y', { name: 'password' })])],
    postgres: ['alter table A rename column "Password" to "password"'],
    sqlite: rebuilt('nome text, password text', 'nome, password', 'Nome, Password'),
  },
  {
    what: 'a key field more',
    was: [a, table('B', [field('r')], { fks: [key('r')] })],
    now: [table('A', [field('x', { pk: true })]), table('B', [field('r')], { fks: [key('r')] })],
    postgres: [
      'alter table B drop constraint B_r',
      'alter table A add x text',
      "update A set x = '' where x is null",
      'alter table A alter x set not null',
      "DO $$ DECLARE pkname TEXT; BEGIN pkname := (SELECT conname FROM pg_constraint WHERE conrelid = 'A'::regclass " +
        "AND contype = 'p'); IF pkname IS NOT NULL THEN EXECUTE 'ALTER TABLE ' || 'A' || ' DROP CONSTRAINT ' || " +
        'quote_ident(pkname); END IF; ALTER TABLE A ADD PRIMARY KEY (ID,x); END $$',
      'alter table B add constraint B_r foreign key (r) references A (ID) on delete cascade',
    ],
    sqlite: [
      'create table A_new ( ID integer, x text, primary key (ID, x) )',
      'insert into A_new( ID, x) select ID, null from A',
      'drop table A',
      'alter table A_new rename to A',
    ],
  },
  {
    what: 'a table gets another name',
    was: [a, table('B', [field('r')], { fks: [key('r')] })],
    now: [a, table('B', [field('r')], { name: 'C', fks: [key('r')] })],
    postgres: ['alter table B rename to C', 'alter table C rename constraint B_r to C_r'],
    sqlite: ['alter table B rename to C'],
  },
  {
    what: 'behind the first foreign key that is gone all are made again',
    was: [a, table('B', [field('q'), field('r')], { fks: [key('q'), key('r')] })],
    now: [a, table('B', [field('q'), field('r')], { fks: [key('r')] })],
    postgres: [
      'alter table B drop constraint B_q',
      'alter table B drop constraint B_r',
      'alter table B add constraint B_r foreign key (r) references A (ID) on delete cascade',
    ],
    sqlite: [
      'create table B_new ( ID integer, q text, r text, primary key (ID), foreign key (r) references A (ID) on delete cascade )',
      'insert into B_new( ID, q, r) select ID, q, r from B',
      'drop table B',
      'alter table B_new rename to B',
    ],
  },
  {
    what: 'a foreign key refers to another table, and the old one goes',
    was: [a, table('B', [field('r')], { fks: [key('r')] })],
    now: [table('C', []), table('B', [field('r')], { fks: [key('r', { t: 'C' })] })],
    postgres: [
      'alter table B drop constraint B_r',
      'drop table A',
      'create table C ( ID integer, primary key (ID) )',
      'alter table B add constraint B_r foreign key (r) references C (ID) on delete cascade',
    ],
    sqlite: ['drop table A', 'create table C ( ID integer, primary key (ID) )'],
  },
  {
    what: 'indexes',
    was: [table('A', [field('x')], { indexes: [index(), index({ id: 'j', name: 'jx' })] })],
    now: [
      table('A', [field('x')], {
        indexes: [index({ name: 'iy' }), index({ id: 'j', name: 'jx', un: true })],
      }),
    ],
    postgres: ['alter index ix rename to iy', 'drop index if exists jx', 'create unique index jx on A (x)'],
    sqlite: ['drop index ix', 'create index iy on A (x)', 'drop index jx', 'create unique index jx on A (x)'],
  },
];

test.each(cases)('$what', ({ was, now, ...expected }) => {
  expect(plans.postgres(now, was)).toEqual(expected.postgres);
  expect(plans.sqlite(now, was)).toEqual(expected.sqlite);
});

const types: [FieldJson['datatype'], FieldJson['datatype'], Partial<FieldJson>, string[]][] = [
  ['vc', 'i', {}, ['set data type integer using cast(x as integer)']],
  [
    'b',
    'vc',
    { maxlen: 1 },
    ["set data type varchar(1) using cast(case x when true then '1' when false then '0' end as varchar(1))"],
  ],
  ['dt', 'i', { maxlen: 10 }, ['set data type bigint using cast(extract(epoch from x) as bigint)']],
  [
    'ai',
    'i',
    {},
    ['set data type integer using cast(x as integer)', 'drop default', 'drop sequence if exists a_x_seq'],
  ],
];

test.each(types)('on PostgreSQL %s becomes %s', (was, now, more, expected) => {
  const statements = plans.postgres(
    [table('A', [field('x', { datatype: now, ...more })])],
    [table('A', [field('x', { datatype: was })])],
  );
  expect(statements.map((sql) => sql.replace('alter table A alter x ', ''))).toEqual(expected);
});

test('a key or index on a field that its table lacks is refused', () => {
  expect(() => plans.postgres([table('A', [], { indexes: [index()] })], [])).toThrow(
    'id x, which the table lacks',
  );
});
