import { expect, test, vi } from 'vitest';
import { eventMap } from '../../../test/datamap/map.ts';
import { state } from '../core/process/state.ts';
import type { DataMap } from './datamap.ts';
import { compareForSort } from './order.ts';

const values = (map: DataMap, name: string): unknown[] => map.uiRows.map((row) => row?.getColumn(name));

test.each([
  ['numbers, null as 0', [10, 9, null, -1], [-1, null, 9, 10]],
  ['texts by their code units', ['b', 'B', 'a', 'ab'], ['B', 'a', 'ab', 'b']],
  ['null beside numbers in texts', [null, '5', '-3'], ['-3', null, '5']],
  ['booleans', [true, null, false], [null, false, true]],
])('%s', (_, given, sorted) => {
  expect([...given].sort(compareForSort)).toEqual(sorted);
});

test('criteria in all their forms', () => {
  const map = eventMap();
  const read = (criteria: unknown): unknown => {
    map.orderBy = criteria;
    return map.sortBy;
  };
  expect(read('DataOra DESC, Titolo')).toEqual([{ DataOra: 'desc' }, { Titolo: 'asc' }]);
  expect(map.orderBy).toBe('DataOra DESC, Titolo');
  expect(read(['Km desc', { Titolo: '' }])).toEqual([{ Km: 'desc' }, { Titolo: 'asc' }]);
  expect(read([{ 2: 'desc' }])).toEqual([{ Titolo: 'desc' }]);
  map.groupBy = 'Chiuso';
  expect(read('Km')).toEqual([{ Chiuso: 'asc' }, { Km: 'asc' }]);
  expect(read(null)).toEqual([{ Chiuso: 'asc' }]);
  expect(map.orderBy).toBeNull();
});

test('the database sorts only when the query reads every column', () => {
  const map = eventMap();
  map.orderBy = 'Km desc, Titolo';
  expect(map.getSortConditions()).toEqual([
    { expr: 'Km', from: 'E', order: 'd' },
    { expr: 'Titolo', from: 'E' },
  ]);
  map.schema!.addColumn({ name: 'Colore' });
  map.orderBy = 'Km, Colore';
  expect(map.getSortConditions()).toEqual([]);
});

test('a row that becomes visible again takes its place', () => {
  const map = eventMap(...['Dario', 'Anna', 'Bruno', 'Carlo'].map((Titolo, Km) => ({ Titolo, Km })));
  const bruno = map.rows[2]!;
  bruno.deleted = true;
  map.orderBy = 'Titolo';
  expect(values(map, 'Titolo')).toEqual(['Anna', 'Carlo', 'Dario']);
  bruno.deleted = false;
  expect(bruno.position).toBe(1);

  const plain = eventMap(...[0, 1, 2, 3, 4, 5].map((Km) => ({ Km })));
  const [first, , , before, row, after] = plain.rows;
  for (const hidden of [first!, before!, row!, after!]) hidden.hidden = true;
  row!.hidden = false;
  expect(values(plain, 'Km')).toEqual([1, 2, 4]);
  first!.hidden = false;
  expect(values(plain, 'Km')).toEqual([0, 1, 2, 4]);
});

test('the log names a column that the list is to be sorted by and does not have', () => {
  const log = vi.fn();
  state.logger = { log };
  const map = eventMap();
  Object.assign(map, { name: 'events' });
  map.add({ Titolo: 'Lago' });
  for (const order of ['Titolo', 'Titlo', 'Titlo desc']) map.orderBy = order;
  delete state.logger;
  expect(log.mock.calls.map(([, text]) => text as string)).toEqual([
    'The data map events has no column Titlo, by which a list is to be sorted',
  ]);
});
