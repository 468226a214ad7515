/*
 * Checks the sliding of a row as pure functions, from the first small move through the distance
 * shown to what a release does. Samples are made by hand, so places and times are exact, and most
 * cases sit right at a limit or one step beyond it.
 */
import { expect, test } from 'vitest';
import {
  beginSlide,
  hasLeft,
  nextOf,
  runsDefault,
  shownDistance,
  slideTo,
  staysOpen,
  type Sample,
  type Slide,
  type SwipeSide,
  type Track,
} from './slide.ts';

const at = (x: number, y = 0, time = 0): Sample => ({ x, y, time });
const start = at(0);

test.each([
  [8, 0, false],
  [9, 0, true],
  [0, -9, true],
])('a finger at %d, %d has left its place: %s', (x, y, left) => {
  expect(hasLeft(start, at(x, y))).toBe(left);
});

const right: SwipeSide[] = ['right'];
const both: SwipeSide[] = ['left', 'right'];
// A negative x uncovers the right side. Equal moves of 11 both ways still slide, since leaving
// needs more height than width. A row that stands open ignores the height.
test.each([
  [-10, 11, right, undefined, 'leave'],
  [-11, 10, right, undefined, 'right'],
  [-11, 11, right, undefined, 'right'],
  [-10, 0, right, undefined, 'wait'],
  [11, 0, right, undefined, 'wait'],
  [11, 0, both, undefined, 'left'],
  [-40, 0, [], undefined, 'wait'],
  [11, 30, right, 'right', 'right'],
  [10, 30, right, 'right', 'wait'],
] as const)('moved by %d, %d with commands on %j, open on %s: %s', (x, y, sides, open, next) => {
  expect(nextOf(start, at(x, y), (side) => (sides as SwipeSide[]).includes(side), open)).toBe(next);
});

/**
 * With these widths the default command's first limit is max(100 + 20, 160 - 20) = 140, so it
 * becomes active above 160.
 */
const track: Track = { side: 'right', width: 100, rowWidth: 320, hasDefault: false };
const withDefault: Track = { ...track, hasDefault: true };

/** Slides to places that lie so many px in the uncovering direction, 10 ms apart. */
function slide(on: Track, isOpen: boolean, ...places: number[]): Slide {
  // Turns places in the uncovering direction into x values, so that one table serves both sides.
  const sign = on.side === 'right' ? -1 : 1;
  return places.reduce(
    (state, place, step) => slideTo(state, at(sign * place, 0, 10 * step)),
    beginSlide(start, start, on, isOpen),
  );
}

// Without a default, 140 is shown as (140 + 100) / 2 = 120. An active default shows 0.95 * 320 =
// 304. After 200 it holds down to 180; once given up, the limit sinks with the finger to 170, and
// 191 is the first place above 190.
test.each([
  ['follows the finger', track, false, [60], 60],
  ['stretches beyond the commands', track, false, [140], 120],
  ['never leaves its other side', track, false, [-30], 0],
  ['goes on from where it stood open', track, true, [-30], 70],
  ['does the same on the left', { ...track, side: 'left' as const }, false, [60], 60],
  ['waits with the default command', withDefault, false, [160], 160],
  ['makes room for the default command', withDefault, false, [161], 304],
  ['keeps it for a little way back', withDefault, false, [161, 200, 180], 304],
  ['gives it up further back', withDefault, false, [161, 200, 179], 179],
  ['takes it again 20 px above the turning point', withDefault, false, [161, 200, 179, 170, 190], 190],
  ['takes it again beyond that', withDefault, false, [161, 200, 179, 170, 191], 304],
])('a sliding row %s', (_, on, isOpen, places, distance) => {
  expect(shownDistance(slide(on, isOpen, ...places))).toBe(distance);
});

// 50 px in 1000 ms is 0.05 px per ms, so the place decides, and half the width is not enough. 20
// px in 50 ms is 0.4, above 0.2, so the direction decides.
test.each([
  ['slowly at half the width', 50, 1000, false],
  ['slowly beyond it', 51, 1000, true],
  ['by a flick towards the commands', 20, 50, true],
  ['by a flick away from them', -20, 50, false],
])('released %s', (_, place, time, open) => {
  expect(staysOpen(slide(track, false, place), at(-place, 0, time))).toBe(open);
});

// The row still stands at 70 of 100, but 30 px back in 50 ms counts as a flick.
test('a flick back closes a row that stands open', () => {
  expect(staysOpen(slide(track, true, -30), at(30, 0, 50))).toBe(false);
});

// The only slide step happens at time 0, so 200 ms is still too short and 201 is enough.
test('the default command runs only when it has been active for a while', () => {
  const active = slide(withDefault, false, 161);
  expect(runsDefault(active, at(-161, 0, 200))).toBe(false);
  expect(runsDefault(active, at(-161, 0, 201))).toBe(true);
  expect(runsDefault(slide(withDefault, false, 100), at(-100, 0, 900))).toBe(false);
});
