import { expect, test } from 'vitest';
import { columns, eventMap, mapSession } from '../../../test/datamap/map.ts';
import type { SelectQuery } from '../database/model/query.ts';
import { compose } from '../database/sql/compose.ts';
import { standardDialect } from '../database/sql/standard.ts';
import { LikeTypes } from './qbe.ts';

const db = {
  app: mapSession(),
  dialect: standardDialect,
  schema: {},
  getObjDMCode: (table?: string, field?: string) => field ?? table ?? '',
};

/** The conditions of a query with the parameters in their places. */
function conditions(query: SelectQuery): string {
  const parameters: unknown[] = [];
  const sql = compose(db, query, parameters);
  const text = sql.slice(sql.indexOf('where') + 5).replaceAll(/\s+/g, ' ');
  return text
    .replaceAll('E.', '')
    .replaceAll(String.raw` escape '\'`, '')
    .replaceAll(' )', ')')
    .replaceAll('?', () => JSON.stringify(parameters.shift()))
    .trim();
}

function filtered(
  column: keyof typeof columns,
  criterion: unknown,
  likeType?: number,
  qbe?: boolean,
): string {
  const map = eventMap();
  if (likeType !== undefined) map.searchOptions = { likeType };
  map.addFilter(column, criterion, false, qbe);
  const query: SelectQuery = { type: 's' };
  map.applyFilters(query);
  return conditions(query);
}

test.each([
  // texts
  ['Titolo', 'Monte', '(Titolo like "Monte%")'],
  ['Titolo', 'Mon*e', '(Titolo like "Mon%e")'],
  ['Titolo', 'a\\b', String.raw`(Titolo like "a\\\\b%")`],
  ['Titolo', String.raw`\#5\*\;[_\_ 🐀;x`, String.raw`(Titolo like "#5*;[_\\_ 🐀%" or Titolo like "x%")`],
  ['Titolo', String.raw`a\:b:`, '(Titolo >= "a:b")'],
  ['Titolo', '#=Monte', '(Titolo <> "Monte")'],
  ['Titolo', '=Monte', '(Titolo = "Monte")'],
  ['Titolo', '#Monte', '(Titolo not like "Monte%")'],
  ['Titolo', 'Monte;Valle', '(Titolo like "Monte%" or Titolo like "Valle%")'],
  ['Titolo', '=a;b', '(Titolo = "a;b")'],
  ['Titolo', 'Monte;', '(Titolo like "Monte%" or Titolo like "%")'],
  ['Titolo', '.', '(Titolo is not null)'],
  ['Titolo', '!', '(Titolo is null)'],
  ['Titolo', '', '(Titolo is null)'],
  ['Titolo', "' or 1=1 --", `(Titolo like "' or 1=1 --%")`],
  ['Codice', 'abc', '(Codice = "abc")'],
  // numbers
  ['Km', '10:20', '(Km >= 10 and Km <= 20)'],
  ['Km', '10:', '(Km >= 10)'],
  ['Km', ':20', '(Km <= 20)'],
  ['Km', '>abc', '(Km > null)'],
  ['Km', ['1', '2'], '(Km in (1,2))'],
  ['Km', [], '(Km in (null))'],
  ['Prezzo', '1.5:29.25', '(Prezzo >= 1.5 and Prezzo <= 29.25)'],
  // days
  ['Data', '2020', '(Data >= "2020-01-01" and Data < "2021-01-01")'],
  ['Data', '>2020', '(Data >= "2021-01-01")'],
  ['Data', '<2020', '(Data < "2020-01-01")'],
  ['Data', '#2020', '(Data < "2020-01-01" or Data >= "2021-01-01")'],
  ['Data', 'giu 2020', '(Data >= "2020-06-01" and Data < "2020-07-01")'],
  ['Data', '03/2020:05/2020', '(Data >= "2020-03-01" and Data < "2020-06-01")'],
  ['Data', '01/03/2020:05/03/2020', '(Data >= "2020-03-01" and Data <= "2020-03-05")'],
  ['Data', ':2020', '(Data < "2021-01-01")'],
  // times: noon in Rome is 11 in UTC, in winter
  [
    'DataOra',
    '01/03/2020 12:00:00:02/03/2020',
    '(DataOra >= "2020-03-01T11:00:00.000Z" and DataOra <= "2020-03-01T23:00:00.000Z")',
  ],
  ['DataOra', '01/03/2020 12:00:00:', '(DataOra >= "2020-03-01T11:00:00.000Z")'],
  ['DataOra', '01/03/2020 12:00:00', '(DataOra = "2020-03-01T11:00:00.000Z")'],
  ['DataOra', '2020-03-01:', '(DataOra >= "2020-02-29T23:00:00.000Z")'],
  ['DataOra', '>2020-03-29', '(DataOra >= "2020-03-29T22:00:00.000Z")'], // the clocks change on that day
  [
    'DataOra',
    '#2020-03-01',
    '(DataOra < "2020-02-29T23:00:00.000Z" or DataOra >= "2020-03-01T23:00:00.000Z")',
  ],
  [
    'DataOra',
    '2020-03-01:2020-03-02',
    '(DataOra >= "2020-02-29T23:00:00.000Z" and DataOra < "2020-03-02T23:00:00.000Z")',
  ],
  ['DataOra', new Date('2020-03-01T11:00:00Z'), '(DataOra = "2020-03-01T11:00:00.000Z")'],
  ['Ora', '10:00:12:00', '(Ora >= "10:00:00.000" and Ora <= "12:00:00.000")'],
  ['Ora', '10:30', '(Ora = "10:30:00.000")'],
] as const)('%s: %j', (column, criterion, expected) => {
  expect(filtered(column, criterion)).toBe(expected);
});

test('how texts are compared depends on the search options, and a plain value has no syntax', () => {
  expect(filtered('Titolo', 'Monte', LikeTypes.contains)).toBe('(Titolo like "%Monte%")');
  expect(filtered('Titolo', 'Monte&', LikeTypes.contains)).toBe('(Titolo like "Monte%")');
  expect(filtered('Titolo', 'Monte', LikeTypes.noLike)).toBe('(Titolo = "Monte")');
  expect(filtered('Titolo', '>a;b', LikeTypes.noLike, false)).toBe('(Titolo = ">a;b")');
  expect(filtered('Data', '2020', undefined, false)).toContain('and');
});

test('a condition that no database would take is refused before it is read', () => {
  expect(() => filtered('Titolo', 'x'.repeat(200_000))).toThrow('too long');
  expect(() => filtered('Titolo', 'x;'.repeat(5000))).toThrow('too many parts');
});

test('alternatives of all columns are one condition beside the others; aggregates are compared in groups', () => {
  const map = eventMap();
  const query = map.query as SelectQuery;
  query.select!.push({
    expr: 'sum',
    funct: true,
    aggr: true,
    p: [{ expr: 'Km', from: 'E' }],
    alias: 'Totale',
  });
  map.schema!.addColumn({ name: 'Totale', datatype: 'i', unbound: false });
  map._dataStore = { useAggregateFuctions: ({ aggr }: { aggr?: boolean }) => aggr } as never;
  map.addFilter('Titolo', 'a', true);
  map.addFilter('Chiuso', 'true');
  map.addFilter('Km', '5', true);
  map.addFilter('Totale', '>9', true);
  map.addFilter('Nowhere', 'x');
  map.applyFilters(query);
  expect(conditions(query)).toMatch(
    /^\(Chiuso = 1\) and \(\(Titolo like "a%"\) or \(Km = 5\)\) group by .* having .*sum/,
  );
});
