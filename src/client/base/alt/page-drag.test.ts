import { expect, test } from 'vitest';
import { offsetAt, turnsPage, type Drag } from './page-drag.ts';

const next: Drag = { size: 300, way: 1, hasNeighbour: true };
const previous: Drag = { ...next, way: -1 };
const last: Drag = { ...next, hasNeighbour: false };

test.each<[string, Drag, distance: number, offset: number, turns: boolean]>([
  ['a fifth is not enough', next, -60, -60, false],
  ['more than a fifth', next, -61, -61, true],
  ['a tenth past the place of the next page', next, -400, -330, true],
  ['back over the start, the other way', next, 200, 30, false],
  ['towards the page before', previous, 61, 61, true],
  ['a tenth past its place', previous, 400, 330, true],
  ['back over the start again', previous, -200, -30, false],
  ['where no page comes', last, -401, -201, false],
])('%s', (_, drag, distance, offset, turns) => {
  expect([offsetAt(distance, drag), turnsPage(distance, drag)]).toEqual([offset, turns]);
});
