import { expect, test } from 'vitest';
import { average, max, median, min, sum, variance } from './aggregates.ts';

/** Values in the order of their rows; sum, least, greatest, middle, mean, variance. */
test.each<[number[], number[]]>([
  [
    [1, 3, 8],
    [12, 1, 8, 3, 4, 26 / 3],
  ],
  [
    [8, 1, 3],
    [12, 1, 8, 1, 4, 26 / 3],
  ],
  [
    [8, 0, 4, 4],
    [16, 0, 8, 2, 4, 8],
  ],
  [[5], [5, 5, 5, 5, 5, 0]],
])('%j', (values, results) => {
  expect([sum, min, max, median, average, variance].map((of) => of(values))).toEqual(results);
});
