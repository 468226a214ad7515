import { expect, test } from 'vitest';
import { updateOptions, columnsOf, placeOf, sameValue, type BoundOptions } from './options.ts';

test.each([
  [['code', 'description', 'icon'], { v: 0, n: 1, src: 2 }],
  [['description', 'name'], { v: 0, n: 1 }],
  [['id', 'name', 'description', 'class'], { v: 0, n: 1, d: 2, s: 3 }],
  [['', 'ID', 'Name'], { v: 1, n: 2 }],
  [['id'], { v: 0, n: 1 }],
  [['constructor', 'x'], { v: 0, n: 1 }],
  [[], { v: 0, n: 0 }],
])('columns %j', (names, columns) => {
  expect(columnsOf(names)).toEqual(columns);
});

test('options follow the rows, and ignore changes that come before them', () => {
  const shown = ({ list }: BoundOptions): string => list.map(({ v, n, d }) => `${v}=${n}${d ?? ''}`).join();
  let bound: BoundOptions = updateOptions({ list: [] }, { data: ['x', 'early'] });
  const seen = [shown(bound)];
  for (const update of [
    {
      columns: ['id', 'name', 'd'],
      data: [
        [1, 'One', '!'],
        [2, 'Two', null],
      ],
    },
    { data: [3, 'Three'] },
    { pos: 1, data: [2, 'Zwei', ''] },
    { pos: 7, data: [7, 'Nowhere'] },
    { pos: 0 },
    { columns: ['id'], data: [[5]] },
  ]) {
    bound = updateOptions(bound, update);
    seen.push(shown(bound));
  }
  expect(seen).toEqual([
    '',
    '1=One!,2=Two',
    '1=One!,2=Two,3=Three',
    '1=One!,2=Zwei,3=Three',
    '1=One!,2=Zwei,3=Three',
    '2=Zwei,3=Three',
    '5=5',
  ]);
});

test.each([
  ['5', 5, true],
  ['', 0, true],
  ['a', 0, false],
  ['5.0', '5', false],
  [null, 0, false],
])('%j and %j are the same value: %s', (one, other, same) => {
  expect([sameValue(one, other), sameValue(other, one)]).toEqual([same, same]);
});

test.each([
  ['ro', 'Roma', 0],
  ['MA', 'Roma', 2],
  ['a.', 'abc', -1],
  ['(x)', 'a (X)', 2],
  ['', 'abc', 0],
])('"%s" in "%s" at %i', (text, within, place) => {
  expect(placeOf(text, within)).toBe(place);
});
