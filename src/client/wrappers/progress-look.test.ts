/*
 * Checks how progress is rounded to text and which colours the two ends get.
 */
import { expect, test } from 'vitest';
import { endsOf, shownValue } from './progress-look.ts';

test.each([
  [0.427, 1, '43'],
  [0.42, 5, '2.1'],
  [0.428, 250, '107'],
])('%d of the way to %d shows %s', (fraction, maxValue, expected) => {
  expect(shownValue(fraction, maxValue)).toBe(expected);
});

// "red" is no hex colour, so the other end's colour serves for both; without any, both are
// missing.
test.each([
  ['#f00', '#00ff00', ['#f00', '#00ff00']],
  ['red', '#0f0', ['#0f0', '#0f0']],
  ['red', undefined, [undefined, undefined]],
  ['#12', '#ggg', [undefined, undefined]],
])('from %s to %s', (from, to, expected) => {
  const ends = endsOf(from, to);
  expect([ends.from?.color, ends.to?.color]).toEqual(expected);
});
