/*
 * Compares the SQL text and the parameter values that createSqlStatement gives with expected ones;
 * no statement is executed here. A shared list of queries goes through three drivers, and the
 * smaller tests then go through Postgres for single tokens, mapped names, parameter marks, row
 * limits and empty conditions. Most share one Postgres object, so a test that needs other settings
 * builds its own.
 */
import { expect, test } from 'vitest';
import { queries, schema } from '../../../../test/database/queries.ts';
import { databaseSession } from '../../../../test/database/session.ts';
import { Oracle } from '../drivers/oracle/oracle.ts';
import { Postgres } from '../drivers/postgres/postgres.ts';
import { SQLServer } from '../drivers/sql-server/sql-server.ts';
import type { JsonQuery, QueryToken } from '../model/query.ts';

const db = new Postgres(databaseSession());
db.schema = schema;

/**
 * An empty "from" still marks the token as a column, only without a table before it: field('user')
 * is written as "user" in double quotes, while field('a"b', 'T 1') gets its table in front.
 */
const field = (expr: string, from = ''): QueryToken => ({ expr, from });
const parameter = (value: unknown): QueryToken => ({ value, asPar: true });

test.each(queries)('$what', ({ query, sql, parameters = [] }) => {
  // The copy is taken before the call, so the last check can tell whether composing changed the
  // query in place.
  const before = structuredClone(query);
  const list: unknown[] = [];
  expect(db.createSqlStatement(query, list).split('\n')).toEqual(sql.postgres);
  expect(list).toEqual(parameters);
  expect(query).toEqual(before);
});

/** No such servers are there to try these on. */
test.each([
  ['sqlServer', SQLServer],
  ['oracle', Oracle],
] as const)('%s gets the same queries in its own words', (product, Driver) => {
  const other = Object.assign(new Driver(databaseSession()), { schema });
  for (const { what, query, sql, parameters = [] } of queries) {
    const list: unknown[] = [];
    const lines = other.createSqlStatement(query, list).split('\n');
    // A product has its own expected lines only where it differs from Postgres. The name of the
    // query stands in the compared pair because one test runs through them all, and a failure
    // would otherwise not tell which query it was.
    expect([what, lines]).toEqual([what, sql[product] ?? sql.postgres]);
    // These two drivers hand over true as 1; other values are expected unchanged.
    expect(list).toEqual(parameters.map((value) => (value === true ? 1 : value)));
  }
});

const tokens: [string, QueryToken, string][] = [
  ['nothing', {}, 'null'],
  ['an empty piece', { expr: '' }, 'null'],
  ['zero', { expr: 0 }, '0'],
  ['a reference without a value', { expr: 'App.x', clientRef: true }, 'App.x'],
  ['a reference to null', { expr: 'App.x', clientRef: true, value: null }, 'null'],
  ['a variable without a value', { locVar: undefined }, 'null'],
  ['a text', { locVar: "it's" }, "'it''s'"],
  ['a reserved name', field('user'), '"user"'],
  ['a name with its quote character', field('a"b', 'T 1'), '"T 1"."a""b"'],
  ['a distinct count', { expr: 'countDistinct', p: [field('x')] }, 'count(distinct x)'],
  ['a function without operands', { expr: 'now', funct: true }, 'NOW()'],
  ['an operand that is missing', { expr: 'coalesce', p: [field('x')] }, 'COALESCE(x, @2)'],
  [
    'a synonym',
    { expr: 'fillLeft', p: [field('x'), { expr: 3 }, { locVar: '0' }] },
    "LPAD(x, 3, SUBSTR('0', 1, 1))",
  ],
  ['an unknown function', { expr: 'SUM', funct: true, p: [field('x'), { expr: 1 }] }, 'SUM(x, 1)'],
  ['an unknown operator', { expr: '~', op: true, p: [field('x'), { locVar: 'a' }] }, "x ~ 'a'"],
  ['an unknown operator with three operands', { expr: '~', op: true, p: [{}, {}, {}] }, ''],
  [
    'the first operator as root',
    { p: [field('a'), { expr: '%' }, field('b'), { expr: '+' }, field('c')] },
    ' MOD(a,  b + c)',
  ],
  ['a prefix between its neighbours', { p: [field('a'), { expr: 'not' }, field('b')] }, 'a not b'],
  [
    'what follows an operator without a second operand',
    { p: [field('a'), { expr: 'is null' }, { expr: 'and' }, field('b'), { expr: '=' }, { expr: 1 }] },
    ' a is null and  b = 1',
  ],
  [
    'a product that begins with a division',
    {
      expr: '*',
      p: [field('a'), { expr: '*', p: [{ expr: '/', p: [field('b'), { expr: 2 }] }, field('c')] }],
    },
    'a * (b / 2 * c)',
  ],
  ['a sign', { p: [{ expr: '-' }, field('a')] }, ' - a'],
  ['parentheses', { p: [{ expr: '(' }, field('a'), { expr: ')' }] }, '(a)'],
  ['a name of an inherited member', { expr: 'toString', funct: true }, 'toString()'],
];

test.each(tokens)('a token: %s', (_, token, text) => {
  // No parameter list is passed, so an entry with asPar would throw here instead of giving text.
  expect(db.createSqlStatement({ custom: [token] })).toBe(text);
});

test('physical names stand in the text, logical ones in the result', () => {
  // A separate object, because the name map would change the names in the other tests too.
  const mapped = new Postgres(databaseSession());
  mapped.schema = schema;
  // Under each logical table name, "_" holds the physical name of the table, and the other keys
  // are its logical fields.
  mapped.dmCodesMap = { Soci: { _: 'T1', Nome: 'F1', Km: 'F2' } };
  const query: JsonQuery = {
    type: 's',
    select: [field('Nome'), { expr: 'Km', from: 'Soci', alias: 'K' }, field('Altro')],
    from: [{ expr: 'Soci' }],
  };
  // Nome becomes F1 and gets its logical name back as alias, Km keeps the alias K that it was
  // given, and Altro, which the map lacks, needs none. Soci stays as the alias of T1, so Soci.F2
  // still resolves.
  expect(mapped.createSqlStatement(query)).toBe(
    'select\n  F1 as Nome,\n  Soci.F2 as K,\n  Altro\nfrom\n  T1 Soci',
  );
});

test('the parameter list continues, and has one value for each mark', () => {
  // One value is already present, so the first new mark must be $2.
  const list: unknown[] = ['first'];
  // The text for "right" uses its second operand twice. Postgres numbers its marks, so both places
  // say $2 and the value 3 enters the list once.
  const twice: QueryToken = { expr: 'right', p: [field('x'), parameter(3)] };
  expect(db.createSqlStatement({ custom: [twice, parameter('y')] }, list)).toBe(
    'SUBSTRING(x FROM (LENGTH(x)-($2)+1) for ($2))$3',
  );
  expect(list).toEqual(['first', 3, 'y']);
  expect(() => db.createSqlStatement({ custom: [parameter(1)] })).toThrow('no list');
});

/**
 * Neither asPar nor a type that merely looks like a number gets past the check: [5] would turn
 * into 5 if it were converted.
 */
const limits: QueryToken[] = [
  { expr: '1; drop table x' },
  { locVar: -1 },
  { value: 1.5, asPar: true },
  { locVar: null },
  { locVar: [5] },
];

test.each(limits)('only whole numbers limit rows: %o', (top) => {
  const query = { type: 's' as const, select: [field('a')], from: [{ expr: 'T' }] };
  // The empty list is passed so that the parameter case fails for its value 1.5 and not for want
  // of a list.
  expect(() => db.createSqlStatement({ ...query, top }, [])).toThrow('whole number');
  expect(() => db.createSqlStatement({ ...query, offset: top }, [])).toThrow('whole number');
});

test('an empty list of conditions changes nothing', () => {
  // An empty list is refused, while a missing one deletes all rows on purpose.
  expect(() => db.createSqlStatement({ type: 'd', table: 'T', where: [] })).toThrow('every row');
  expect(db.createSqlStatement({ type: 'd', table: 'T' })).toBe('delete from T');
});
