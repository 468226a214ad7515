/*
 * Checks the pure steps between the rows a server sends and what the chart library gets: shaping
 * rows into datasets, applying row updates, and merging options. Literal input goes in and results
 * are compared, without a browser or a chart. The last test works in steps, as the options merged
 * at its start are then given to drawnOptions.
 */
import { expect, test } from 'vitest';
import type { RowDataUpdate, RowValues } from '../../../shared/wire/row-data.ts';
import { libraryOptions } from '../../ui/library-options.ts';
import { applyWholeRows } from '../../ui/rows.ts';
import { chartData, drawnOptions, mergeOptions } from './chart-data.ts';

test('each column becomes a series, with its own options', () => {
  const rows = [
    ['May', 5, 7],
    ['June', 6, 8],
  ];
  // There is one options record for two value columns, so 'low' falls back to its column name and
  // to the default width of 2.
  const data = chartData('line', ['Month', 'high', 'low'], rows, [{ label: 'Max', borderWidth: 9 }]);
  expect(data).toMatchObject({
    labels: ['May', 'June'],
    datasets: [
      { label: 'Max', data: [5, 6], borderWidth: 9 },
      { label: 'low', data: [7, 8], borderWidth: 2 },
    ],
  });
});

// A scatter row has its group in the third value, a bubble row in the fourth. 1e9 is over the
// limit and counts as group 0; bubble group 2 leaves an empty series for group 1, so that places
// match group numbers.
test.each<[string, RowValues[], object[][]]>([
  ['scatter', [[1, 2], [3, 4, 1], [5, 6, 1e9]], [[{ x: 1, y: 2, pos: 0 }, { x: 5, y: 6, pos: 2 }], [{ x: 3, y: 4, pos: 1 }]]],
  ['bubble', [[1, 2, 3], [4, 5, 6, 2]], [[{ x: 1, y: 2, r: 3, pos: 0 }], [], [{ x: 4, y: 5, r: 6, pos: 1 }]]],
])('the points of a %s chart know their rows', (type, rows, expected) => {
  expect(chartData(type, [], rows).datasets.map(({ data }) => data)).toEqual(expected);
}); // prettier-ignore

test.each<[RowDataUpdate, RowValues[]]>([
  [
    { data: [5, 8] },
    [
      ['', 5, 7],
      ['a', 1, 2],
      ['', 5, 8],
    ],
  ],
  [
    { pos: 1, data: [9] },
    [
      ['', 5, 7],
      ['a', 1, 9],
    ],
  ],
  [{ pos: 0 }, [['a', 1, 2]]],
])('%o changes rows without their labels', (update, expected) => {
  // With 3 columns, the added [5, 8] is one value short and gets an empty label in front.
  expect(
    applyWholeRows(
      [
        ['', 5, 7],
        ['a', 1, 2],
      ],
      update,
      3,
    ),
  ).toEqual(expected);
});

test('options are merged at every level, and reach no other record', () => {
  const options = { scales: { xAxes: [{ id: 'a' }] }, title: 1 };
  // Given as JSON text, because "__proto__" in an object literal would set the prototype instead
  // of making a key.
  const given = '{"scales":{"xAxes":[{"type":"log"},{"id":"b"}],"__proto__":{"bad":1}},"title":{"text":"x"}}';
  mergeOptions(options, libraryOptions(given));
  expect(options).toEqual({
    scales: { xAxes: [{ id: 'a', type: 'log' }, { id: 'b' }] },
    title: { text: 'x' },
  });
  expect({}).not.toHaveProperty('bad');
  // The first axis keeps 'log', since an axis's own options are spread over the defaults.
  expect(drawnOptions('scatter', options)).toMatchObject({
    scales: { xAxes: [{ type: 'log' }, { id: 'b', type: 'linear' }] },
  });
  expect(drawnOptions('scatter', { datasets: [] })).toMatchObject({
    scales: { xAxes: [{ type: 'linear' }] },
  });
});
