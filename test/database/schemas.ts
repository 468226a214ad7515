import { expect, test } from 'vitest';
import type { Database } from '../../src/server/database/database.ts';
import type {
  FieldJson,
  ForeignKeyJson,
  IndexJson,
  SchemaJson,
  TableJson,
} from '../../src/server/database/model/schema.ts';
import { outcome } from '../setup/waiting.ts';
import { pending, write } from './rows.ts';

/** One table of schema changes for all databases: the statements that each gets, run on each with rows in the tables. */

const id: FieldJson = { id: 'id', name: 'ID', datatype: 'i', pk: true };
export const field = (name: string, more: Partial<FieldJson> = {}): FieldJson => ({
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
export const table = (name: string, fields: FieldJson[], more: Partial<TableJson> = {}): TableJson => ({
  id: name,
  name,
  fields: [id, ...fields],
  ...more,
});
const a = table('A', []);
const [q, r] = ['q', 'r'].map((name) => field(name, { datatype: 'i' })) as [FieldJson, FieldJson];
export const index = (more: Partial<IndexJson> = {}): IndexJson => ({
  id: 'i',
  name: 'ix',
  fields: ['x'],
  ...more,
});
const rebuilt = (columns: string, names: string, sources: string): string[] => [
  `create table A_new ( ID integer, ${columns}, primary key (ID) )`,
  `insert into A_new( ID, ${names}) select ID, ${sources} from A`,
  'drop table A',
  'alter table A_new rename to A',
];

interface SchemaChange {
  what: string;
  was: TableJson[];
  now: TableJson[];
  postgres: string[];
  sqlite: string[];
  sqlServer: string[];
  /** "try" stands for what passes over a statement that has run before. */
  oracle: string[];
}

export const changes: SchemaChange[] = [
  {
    what: 'nothing has changed',
    was: [a, table('B', [r], { fks: [key('r')], indexes: [index({ fields: ['r'] })] })],
    now: [a, table('B', [r], { fks: [key('r')], indexes: [index({ fields: ['r'] })] })],
    postgres: [],
    sqlite: [],
    sqlServer: [],
    oracle: [],
  },
  {
    what: 'new tables come first, their foreign keys last',
    was: [],
    now: [table('B', [r], { fks: [key('r')] }), a],
    postgres: [
      'create table B ( ID integer, r integer, primary key (ID) )',
      'create table A ( ID integer, primary key (ID) )',
      'alter table B add constraint B_r foreign key (r) references A (ID) on delete cascade',
    ],
    sqlite: [
      'create table B ( ID integer, r integer, primary key (ID), foreign key (r) references A (ID) on delete cascade )',
      'create table A ( ID integer, primary key (ID) )',
    ],
    sqlServer: [
      'create table B ( ID int not null, r int, primary key (ID) )',
      'create table A ( ID int not null, primary key (ID) )',
      'alter table B add constraint B_r foreign key (r) references A (ID) on delete cascade',
    ],
    oracle: [
      'create table B ( ID number(9,0) not null, r number(9,0), primary key (ID) )',
      'create table A ( ID number(9,0) not null, primary key (ID) )',
      'alter table B add constraint B_r foreign key (r) references A (ID) on delete cascade',
    ],
  },
  {
    what: 'fields with a default are added, and so are fields that may be empty',
    was: [a],
    now: [table('A', [field('x'), field('order', { datatype: 'b', notn: true, defval: 'true' })])],
    postgres: ['alter table A add x text', 'alter table A add "order" boolean not null default true'],
    sqlite: ['alter table A add x text', 'alter table A add "order" boolean not null default(1)'],
    sqlServer: [
      'alter table A add x nvarchar(max)',
      'alter table A add [order] bit not null default 1 with values',
    ],
    oracle: [
      'alter table A add x varchar2(4000 char)',
      'alter table A add "order" number(1) default 1 not null',
    ],
  },
  {
    what: 'a required field without a default is filled',
    was: [a],
    now: [
      table('A', [field('x', { datatype: 'dt', notn: true }), field('y', { datatype: 'id', notn: true })]),
    ],
    postgres: [
      'alter table A add x timestamp(3) with time zone',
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
    sqlServer: [
      'alter table A add x datetimeoffset(3)',
      "update A set x = N'1970-01-01T00:00:00.000Z' where x is null",
      'alter table A alter column x datetimeoffset(3) not null',
      'alter table A add y uniqueidentifier',
      "update A set y = N'00000000-0000-0000-0000-000000000000' where y is null",
      'alter table A alter column y uniqueidentifier not null',
    ],
    oracle: [
      'alter table A add x date',
      "update A set x = '1970-01-01 00:00:00' where x is null",
      'try alter table A modify x not null',
      'alter table A add y varchar2(36 char)',
      "update A set y = '00000000-0000-0000-0000-000000000000' where y is null",
      'try alter table A modify y not null',
    ],
  },
  {
    what: 'a default that changes with time cannot be added to rows',
    was: [a],
    now: [table('A', [field('x', { datatype: 'dt', defval: 'now' })])],
    postgres: ['alter table A add x timestamp(3) with time zone default NOW()'],
    sqlite: rebuilt(
      "x datetime default(STRFTIME('%Y-%m-%dT%H:%M:%fZ','now'))",
      'x',
      "STRFTIME('%Y-%m-%dT%H:%M:%fZ','now')",
    ),
    sqlServer: ['alter table A add x datetimeoffset(3) default SYSDATETIMEOFFSET() with values'],
    oracle: ['alter table A add x date default CAST(SYS_EXTRACT_UTC(SYSTIMESTAMP) AS DATE)'],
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
    sqlServer: [
      "update A set x = N'' where x is null",
      "exec sp_rename N'A.x', N'user', N'COLUMN'",
      'alter table A alter column [user] nvarchar(max) not null',
    ],
    oracle: [
      'alter table A rename column x to "user"',
      `update A set "user" = ' ' where "user" is null`,
      'try alter table A modify "user" not null',
    ],
  },
  {
    what: 'a name goes from one field to another',
    was: [table('A', [field('x')])],
    now: [table('A', [field('new', { name: 'x' }), field('x', { name: 'y' })])],
    postgres: ['alter table A rename column x to y', 'alter table A add x text'],
    sqlite: rebuilt('x text, y text', 'x, y', 'null, x'),
    sqlServer: ["exec sp_rename N'A.x', N'y', N'COLUMN'", 'alter table A add x nvarchar(max)'],
    oracle: ['alter table A rename column x to y', 'alter table A add x varchar2(4000 char)'],
  },
  {
    what: 'two fields exchange their names, and two tables theirs',
    was: [a, table('B', [field('x'), field('y')])],
    now: [
      table('A', [], { name: 'B' }),
      table('B', [field('x', { name: 'y' }), field('y', { name: 'x' })], { name: 'A' }),
    ],
    postgres: [
      'alter table B rename to B_aside',
      'alter table A rename to B',
      'alter table B_aside rename column y to y_aside',
      'alter table B_aside rename column x to y',
      'alter table B_aside rename column y_aside to x',
      'alter table B_aside rename to A',
    ],
    sqlite: [
      'alter table B rename to B_aside',
      'alter table A rename to B',
      'create table B_aside_new ( ID integer, y text, x text, primary key (ID) )',
      'insert into B_aside_new( ID, y, x) select ID, x, y from B_aside',
      'drop table B_aside',
      'alter table B_aside_new rename to B_aside',
      'alter table B_aside rename to A',
    ],
    sqlServer: [
      "exec sp_rename N'B', N'B_aside'",
      "exec sp_rename N'A', N'B'",
      "exec sp_rename N'B_aside.y', N'y_aside', N'COLUMN'",
      "exec sp_rename N'B_aside.x', N'y', N'COLUMN'",
      "exec sp_rename N'B_aside.y_aside', N'x', N'COLUMN'",
      "exec sp_rename N'B_aside', N'A'",
    ],
    oracle: [
      'alter table B rename to B_aside',
      'alter table A rename to B',
      'alter table B_aside rename column y to y_aside',
      'alter table B_aside rename column x to y',
      'alter table B_aside rename column y_aside to x',
      'alter table B_aside rename to A',
    ],
  },
  {
    what: 'other letter case is the same name, unless the name is quoted',
    was: [table('A', [field('x', { name: 'Nome' }), field('y', { name: 'Password' })])],
    now: [table('A', [field('x', { name: 'nome' }), field('y', { name: 'password' })])],
    postgres: ['alter table A rename column "Password" to "password"'],
    sqlite: rebuilt('nome text, password text', 'nome, password', 'Nome, Password'),
    sqlServer: [
      "exec sp_rename N'A.Nome', N'nome', N'COLUMN'",
      "exec sp_rename N'A.Password', N'password', N'COLUMN'",
    ],
    oracle: ['alter table A rename column "Password" to "password"'],
  },
  {
    what: 'another key',
    was: [a, table('B', [r], { fks: [key('r')] })],
    now: [
      { ...a, fields: [{ ...id, pk: false }, field('x', { datatype: 'i', pk: true })] },
      table('B', [r], { fks: [key('r', { refs: { r: 'x' } })] }),
    ],
    postgres: [
      'alter table B drop constraint B_r',
      'alter table A add x integer',
      'update A set x = 0 where x is null',
      'alter table A alter x set not null',
      "DO $$ DECLARE pkname TEXT; BEGIN pkname := (SELECT conname FROM pg_constraint WHERE conrelid = 'A'::regclass " +
        "AND contype = 'p'); IF pkname IS NOT NULL THEN EXECUTE 'ALTER TABLE ' || 'A' || ' DROP CONSTRAINT ' || " +
        'quote_ident(pkname); END IF; ALTER TABLE A ADD PRIMARY KEY (x); END $$',
      'alter table A alter ID drop not null',
      'alter table B add constraint B_r foreign key (r) references A (x) on delete cascade',
    ],
    sqlite: [
      'create table A_new ( ID integer, x integer, primary key (x) )',
      'insert into A_new( ID, x) select ID, 0 from A',
      'drop table A',
      'alter table A_new rename to A',
    ],
    sqlServer: [
      'alter table B drop constraint B_r',
      'alter table A add x int',
      'update A set x = 0 where x is null',
      'alter table A alter column x int not null',
      "declare @drop nvarchar(max) = (select N'alter table A drop constraint ' + quotename(name) from sys.objects where parent_object_id = object_id(N'A') and type = 'PK'); if @drop is not null exec (@drop)",
      'alter table A alter column ID int',
      'alter table A add primary key (x)',
      'alter table B add constraint B_r foreign key (r) references A (x) on delete cascade',
    ],
    oracle: [
      'alter table B drop constraint B_r',
      'alter table A add x number(9,0)',
      'update A set x = 0 where x is null',
      'try alter table A modify x not null',
      "begin begin execute immediate 'alter table A drop primary key'; exception when others then if sqlcode not in (-2289, -4043, -2441) then raise; end if; end; begin execute immediate 'alter table A modify ID null'; exception when others then if sqlcode not in (-1442, -1451) then raise; end if; end; execute immediate 'alter table A add primary key (x)'; end;",
      'alter table B add constraint B_r foreign key (r) references A (x) on delete cascade',
    ],
  },
  {
    what: 'a table gets another name',
    was: [a, table('B', [r], { fks: [key('r')] })],
    now: [a, table('B', [r], { name: 'C', fks: [key('r')] })],
    postgres: ['alter table B rename to C', 'alter table C rename constraint B_r to C_r'],
    sqlite: ['alter table B rename to C'],
    sqlServer: ["exec sp_rename N'B', N'C'", "exec sp_rename N'B_r', N'C_r', N'OBJECT'"],
    oracle: ['alter table B rename to C', 'alter table C rename constraint B_r to C_r'],
  },
  {
    what: 'a table gets the same name in other letters',
    was: [a],
    now: [table('A', [], { name: 'a' })],
    postgres: [],
    sqlite: [],
    sqlServer: ["exec sp_rename N'A', N'a'"],
    oracle: [],
  },
  {
    what: 'behind the first foreign key that is gone all are made again',
    was: [a, table('B', [q, r], { fks: [key('q'), key('r')] })],
    now: [a, table('B', [q, r], { fks: [key('r')] })],
    postgres: [
      'alter table B drop constraint B_q',
      'alter table B drop constraint B_r',
      'alter table B add constraint B_r foreign key (r) references A (ID) on delete cascade',
    ],
    sqlite: [
      'create table B_new ( ID integer, q integer, r integer, primary key (ID), foreign key (r) references A (ID) on delete cascade )',
      'insert into B_new( ID, q, r) select ID, q, r from B',
      'drop table B',
      'alter table B_new rename to B',
    ],
    sqlServer: [
      'alter table B drop constraint B_q',
      'alter table B drop constraint B_r',
      'alter table B add constraint B_r foreign key (r) references A (ID) on delete cascade',
    ],
    oracle: [
      'alter table B drop constraint B_q',
      'alter table B drop constraint B_r',
      'alter table B add constraint B_r foreign key (r) references A (ID) on delete cascade',
    ],
  },
  {
    what: 'a foreign key refers to another table, and the old one goes',
    was: [a, table('B', [r], { fks: [key('r')] })],
    now: [table('C', []), table('B', [r], { fks: [key('r', { t: 'C' })] })],
    postgres: [
      'alter table B drop constraint B_r',
      'drop table A',
      'create table C ( ID integer, primary key (ID) )',
      'alter table B add constraint B_r foreign key (r) references C (ID) on delete cascade',
    ],
    sqlite: ['drop table A', 'create table C ( ID integer, primary key (ID) )'],
    sqlServer: [
      'alter table B drop constraint B_r',
      'drop table A',
      'create table C ( ID int not null, primary key (ID) )',
      'alter table B add constraint B_r foreign key (r) references C (ID) on delete cascade',
    ],
    oracle: [
      'alter table B drop constraint B_r',
      'drop table A',
      'create table C ( ID number(9,0) not null, primary key (ID) )',
      'alter table B add constraint B_r foreign key (r) references C (ID) on delete cascade',
    ],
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
    sqlServer: [
      "exec sp_rename N'A.ix', N'iy', N'INDEX'",
      'drop index if exists jx on A',
      'create unique index jx on A (x)',
    ],
    oracle: ['alter index ix rename to iy', 'drop index jx', 'create unique index jx on A (x)'],
  },
];

/** Makes every change on a real database. `open` gives a new object for a schema. */
export function describeSchemaChanges(open: (schema: SchemaJson) => Database): void {
  const schemaOf = (tables: TableJson[]): SchemaJson => ({ name: 'DBChanges', type: 'DBChanges', tables });

  test.each(changes)('$what', async ({ was, now }) => {
    const old = open(schemaOf(was));
    await outcome(old.updateSchema());
    for (const { name } of was) await write(old, `insert into ${name} (ID) values (1)`);

    const db = open(schemaOf(now));
    await outcome(db.updateSchema());
    expect(await pending(db)).toEqual([]);
    for (const { id: same, name } of now) {
      const { rows } = await outcome(db.executeSQL(`select ID from ${name}`, true));
      expect(rows).toHaveLength(was.some((each) => each.id === same) ? 1 : 0);
    }
    await outcome(open(schemaOf([])).updateSchema());
    expect(await outcome(db.listTables())).toEqual(['z_schema']);
  });

  test('an update that fails is not half done, and the next one goes on with the rows', async () => {
    await outcome(open(schemaOf([a])).updateSchema());
    const db = open(schemaOf([table('A', [field('x')]), table('B', [])]));
    await write(db, 'insert into A (ID) values (7)');
    await write(db, 'create table B (ID integer)'); // it is in the way of the new one
    await expect(outcome(db.updateSchema())).rejects.toThrow(/\bb\b/i);
    expect(db.isInTransaction()).toBe(false);
    if (!db.dialect.keepsSchemaChanges) expect(await pending(open(schemaOf([a])))).toEqual([]);
    await write(db, 'drop table B');
    await outcome(db.updateSchema());
    expect((await outcome(db.executeSQL('select ID, x from A', true))).rows).toHaveLength(1);
    await outcome(open(schemaOf([])).updateSchema());
  });
}
