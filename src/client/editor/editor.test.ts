/*
 * Pure calculations of the editor are checked here with plain numbers, without a page: drop edges,
 * the drawn rectangle, press zones and selector escaping.
 */
import { expect, test } from 'vitest';
import { edgeAt } from './drop-edge.ts';
import { boxBetween, holds } from './lasso.ts';
import { escapeSelector } from './selector.ts';
import { moves } from './zones.ts';

test.each([
  [30, 55, false, false],
  [5, 30, false, true],
  [5, 30, true, false],
  [30, 30, true, true],
  [55, 5, false, true],
  [55, 30, false, false],
])('a press at %i, %i of a node (absolute: %s) moves it: %s', (x, y, isAbsolute, expected) => {
  expect(moves({ x, y, width: 60, height: 60, isAbsolute })).toBe(expected);
});

// At 90 by 30 each margin is 10 wide. The point 5, 2 lies in the left and the top one, and the
// left wins.
test.each([
  [5, 2, -2],
  [45, 2, -1],
  [45, 15, 0],
  [85, 2, 2],
  [45, 25, 1],
])('a drop at %i, %i of a wide node lands at its edge %i', (x, y, edge) => {
  expect(edgeAt(x, y, 90, 30)).toBe(edge);
});

test('a rectangle holds what lies in it wholly, also after a scroll', () => {
  // The corners are given in reverse on purpose. The box ends at 110, beyond the rectangle's 100,
  // until a scroll of 10 brings it inside.
  const rectangle = boxBetween({ x: 100, y: 100 }, { x: 0, y: 0 });
  const box = { left: 10, top: 90, right: 20, bottom: 110 };
  expect([0, 10].map((y) => holds(rectangle, box, { x: 0, y }))).toEqual([false, true]);
});

test.each([
  ['#a.b', String.raw`#a\.b`],
  ['.mdl-x', '.mdl-x'],
  ['a > b', String.raw`a \> b`],
  ['#NWM=', String.raw`#NWM\=`],
])('the selector %s means one name', (selector, expected) => {
  expect(escapeSelector(selector)).toBe(expected);
});
