/*
 * Checks the drag arithmetic on four rows of unequal height, without a page.
 */
import { expect, test } from 'vitest';
import { placeAfter, shiftOf } from './row-places.ts';

/** Rows of 40, 60, 40 and 40 px with 10 px between them. */
const rows = [
  { top: 0, height: 40 },
  { top: 50, height: 60 },
  { top: 120, height: 40 },
  { top: 170, height: 40 },
];

// The middle of row 1 is at 80 and the bottom of row 0 at 40, so 39 px leaves row 0 in place and
// 41 px moves it.
test.each([
  [0, 0, 0, [0, 0, 0, 0]],
  [0, 39, 0, [0, 0, 0, 0]],
  [0, 41, 1, [0, -50, 0, 0]],
  [0, 500, 3, [0, -50, -50, -50]],
  [3, -29, 3, [0, 0, 0, 0]],
  [3, -31, 2, [0, 0, 50, 0]],
  [3, -500, 0, [50, 50, 50, 0]],
  [1, -31, 0, [70, 0, 0, 0]],
])('row %i dragged by %i px goes to place %i', (from, offset, to, shifts) => {
  expect(placeAfter(rows, from, offset)).toBe(to);
  expect(rows.map((_, place) => (place === from ? 0 : shiftOf(rows, from, to, place)))).toEqual(shifts);
});
