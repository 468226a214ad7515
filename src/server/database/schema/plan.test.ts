import { expect, test } from 'vitest';
import { changes, field, index, table } from '../../../../test/database/schemas.ts';
import { ddl as oracle } from '../drivers/oracle/ddl.ts';
import { dialect as oracleDialect } from '../drivers/oracle/dialect.ts';
import { ddl as postgres } from '../drivers/postgres/ddl.ts';
import { dialect as postgresDialect } from '../drivers/postgres/dialect.ts';
import { ddl as sqlServer } from '../drivers/sql-server/ddl.ts';
import { dialect as sqlServerDialect } from '../drivers/sql-server/dialect.ts';
import { ddl as sqlite } from '../drivers/sqlite/ddl.ts';
import { dialect as sqliteDialect } from '../drivers/sqlite/dialect.ts';
import type { DdlContext } from '../model/dialect.ts';
import type { FieldJson, TableJson } from '../model/schema.ts';
import { planUpdate } from './plan.ts';

const context = (dialect: DdlContext['dialect']): DdlContext => ({
  dialect,
  schema: {},
  getObjDMCode: (table, field) => field ?? table ?? '',
});

const products = {
  postgres: [postgresDialect, postgres],
  sqlite: [sqliteDialect, sqlite],
  sqlServer: [sqlServerDialect, sqlServer],
  oracle: [oracleDialect, oracle],
} as const;

/** The statements of an update, each on one line. */
const planOf = (product: keyof typeof products, next: TableJson[], previous: TableJson[]): string[] => {
  const [dialect, ddl] = products[product];
  return planUpdate(context(dialect), ddl, { tables: next }, { tables: previous }).map(({ sql }) =>
    sql.replace(/\s*\n\s*/g, ' ').replace(again, (_, tried: string) => `try ${tried.replaceAll("''", "'")}`),
  );
};
const again = /^begin execute immediate '((?:[^']|'')*)'; exception when others .* end;$/;

test.each(changes)('$what', ({ was, now, ...expected }) => {
  for (const product of ['postgres', 'sqlite', 'sqlServer', 'oracle'] as const) {
    expect(planOf(product, now, was)).toEqual(expected[product]);
  }
});

const types: [FieldJson['datatype'], FieldJson['datatype'], Partial<FieldJson>, string[]][] = [
  ['vc', 'i', {}, ['set data type integer using cast(x as integer)']],
  [
    'b',
    'vc',
    { maxlen: 1 },
    ["set data type varchar(1) using case x when true then '1' when false then '0' end"],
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
  const statements = planOf(
    'postgres',
    [table('A', [field('x', { datatype: now, ...more })])],
    [table('A', [field('x', { datatype: was })])],
  );
  expect(statements.map((sql) => sql.replace('alter table A alter x ', ''))).toEqual(expected);
});

test('on SQL Server an index makes room for the change of its column', () => {
  const at = (more: Partial<FieldJson>) => [
    table('A', [field('x', { maxlen: 9, ...more })], { indexes: [index()] }),
  ];
  expect(planOf('sqlServer', at({ name: 'y', maxlen: 20, defval: 'b' }), at({ defval: 'a' }))).toEqual([
    "exec sp_rename N'A.x', N'y', N'COLUMN'",
    expect.stringContaining("name = N'y'"), // drops the default
    'drop index if exists ix on A',
    'alter table A alter column y nvarchar(20)',
    'create index ix on A (y)',
    "alter table A add default N'b' for y",
  ]);
});

test('on SQL Server a field leaves its key and its indexes before it goes', () => {
  const [x, y] = [field('x', { pk: true }), field('y')];
  const next = [table('A', [field('y', { maxlen: 9 })], { indexes: [index({ fields: ['y'] })] })];
  expect(
    planOf('sqlServer', next, [table('A', [x, y], { indexes: [index({ fields: ['x', 'y'] })] })]),
  ).toEqual([
    'drop index if exists ix on A',
    expect.stringContaining("type = 'PK'"),
    'alter table A drop column x',
    'alter table A alter column y nvarchar(9)',
    expect.stringContaining("type = 'PK'"),
    'alter table A add primary key (ID)',
    'create index ix on A (y)',
  ]);
});

test('on SQL Server texts in keys and indexes have an end', () => {
  const [x, y] = [field('x', { pk: true }), field('y')];
  expect(planOf('sqlServer', [table('A', [x, y])], [])).toEqual([
    'create table A ( ID int not null, x nvarchar(450) not null, y nvarchar(max), primary key (ID, x) )',
  ]);
  const indexed = table('A', [y], { indexes: [index({ fields: ['y'] })] });
  expect(planOf('sqlServer', [indexed], [table('A', [y])])).toEqual([
    'alter table A alter column y nvarchar(450)',
    'create index ix on A (y)',
  ]);
});

test('counters of SQL Server number the rows by themselves, and can be widened', () => {
  const counting = (maxlen: number) => [table('A', [field('x', { datatype: 'ai', notn: true, maxlen })])];
  expect(planOf('sqlServer', counting(9), [table('A', [])])).toEqual([
    'alter table A add x int identity not null',
  ]);
  expect(planOf('sqlServer', counting(12), counting(9))).toEqual([
    'alter table A alter column x bigint not null',
  ]);
  expect(() => planOf('sqlServer', counting(9), [table('A', [field('x', { datatype: 'i' })])])).toThrow(
    'cease to count',
  );
});

test('a sequence of Oracle goes with its column and table', () => {
  const counting = (table: string, name: string) => [
    { id: 'A', name: table, fields: [field('x', { datatype: 'ai', pk: true, name })] },
  ];
  expect(planOf('oracle', counting('B', 'y'), counting('A', 'x'))).toEqual([
    'try rename A_x to A_y',
    'alter table A rename column x to y',
    'try rename A_y to B_y',
    'alter table A rename to B',
  ]);
});

test('a key or index on a field that its table lacks is refused', () => {
  expect(() => planOf('postgres', [table('A', [], { indexes: [index()] })], [])).toThrow(
    'id x, which the table lacks',
  );
});
