import { expect, test } from 'vitest';
import { eventMap } from '../../../test/datamap/map.ts';
import type { DataMap } from './datamap.ts';

const day = new Date('2024-05-01T06:00:00Z');

function events(): DataMap {
  const map = eventMap(
    { Codice: 'a', Titolo: 'Monte Bianco', Km: 10, Chiuso: true, DataOra: day },
    { Codice: 'b', Titolo: 'Valle, monte', Km: 20, Chiuso: false },
    { Codice: 'c', Titolo: 'Lago', Km: 20, Chiuso: false },
  );
  map.rows[2]!.deleted = true;
  map.rows[1]!.setError('troppo lungo', 'Km');
  return map;
}

test.each([
  ['Km=20,Chiuso=false', 'bc'],
  ['Titolo=Lago or Km=10', 'ac'],
  ["Titolo='Valle, monte',Km=20", 'b'],
  ['Titolo like monte%', 'a'],
  ['Titolo like %MONTE', 'b'],
  ['Titolo like %monte%', 'ab'],
  ['Titolo regexp ^l.go$', 'c'],
  ['deleted', 'c'],
  ['visible', 'ab'],
  ['visible=false', 'c'],
  ['error', 'b'],
  [{ DataOra: new Date(day) }, 'a'],
  [{ Km: 20, Titolo: 'Lago', op: 'or' }, 'bc'],
  [{ constructor: Object }, ''],
  ['', 'abc'],
  [undefined, 'abc'],
])('%j', (filter, codes) => {
  const found = events().find(filter as string);
  expect(found.map(({ Codice }) => Codice as string).join('')).toBe(codes);
});

test('setters change the rows that match; a bare state is taken from the others', () => {
  const map = events();
  map.find('Km=10', 'deleted');
  expect(map.rows.map((row) => row!.deleted)).toEqual([true, false, false]);
  map.find('Km=20', 'deleted=true,Titolo=Fine');
  expect(map.rows.map((row) => row!['Titolo'])).toEqual(['Monte Bianco', 'Fine', 'Fine']);
  expect(map.count).toBe(0);
  map.find('', 'deleted=false');
  map.find('visible', { visible: false });
  expect(map.rows.every((row) => row!.hidden)).toBe(true);
});
