/*
 * Drives the pure steps of a swipe with made-up places and times, without a document.
 */
import { expect, test } from 'vitest';
import { changesPage, swipe, type TabSwipe } from './tab-swipe.ts';

/** Moves the finger from 200, 0 through these places; on the way to the right there is no page. */
const follow = (...places: [x: number, y: number][]): TabSwipe | undefined => {
  let state: TabSwipe | undefined = { start: { x: 200, y: 0 }, startedAt: 0, pulled: 0 };
  // Once a step has given the swipe up, the rest of the places change nothing.
  for (const [x, y] of places) state = state && swipe(state, { x, y }, (side) => side === 'left');
  return state;
};

// The move to 180 sets a new start, so going on to 100 pulls 80 and not 100. Going back to 210 is
// 30 against the side, of which a third counts.
test.each<[string, TabSwipe | undefined, object | undefined]>([
  ['a tremble is no swipe', follow([190, 0]), { side: undefined }],
  ['upwards and downwards the page scrolls', follow([195, 11], [100, 11]), undefined],
  [
    'the pages follow the finger from where it became one',
    follow([180, 0], [100, 0]),
    { side: 'left', pulled: 80 },
  ],
  ['against its side they hardly move', follow([180, 0], [210, 0]), { side: 'left', pulled: -10 }],
  ['towards no page there is none', follow([300, 0]), { side: undefined }],
])('%s', (_, state, expected) => {
  if (expected) expect({ side: undefined, ...state }).toMatchObject(expected);
  else expect(state).toBeUndefined();
});

// The way begins at 180 and the width is 240. At 80 after 1000 ms the speed is 0.1 and 100 px are
// less than half; at 50 the 130 px are more. After 300 ms the speed is above 0.2 and the direction
// alone decides.
test.each([
  ['slowly after a third of the width', 80, 1000, false],
  ['slowly after more than half', 50, 1000, true],
  ['fast after a third', 80, 300, true],
  ['fast and backwards', 300, 300, false],
])('a finger that leaves %s', (_, x, at, expected) => {
  const state = follow([180, 0], [x, 0])!;
  expect(changesPage(state, x, at, 240)).toBe(expected);
});
