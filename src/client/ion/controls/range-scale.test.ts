import { expect, test } from 'vitest';
import type { RangeBounds } from '../../../shared/widgets/ion/controls.ts';
import { knobFor, ratioToValue, ticksOf, valueToRatio, type Knob } from './range-scale.ts';

const five = { min: 1, max: 5, step: 1 };

test.each([
  [0, five, 1],
  [0.375, five, 3],
  [0.5, five, 3],
  [1, five, 5],
  [0.5, { min: 0, max: 100, step: 25 }, 50],
  [1, { min: 0, max: 10, step: 4 }, 8], // the last value that has a mark
  [0.6, { min: 2, max: 12, step: 5 }, 7],
  [1, { min: 3, max: 3, step: 1 }, 3],
])('the place %d on %o is the value %d', (ratio, scale, value) => {
  expect(ratioToValue(ratio, scale)).toBe(value);
});

test.each([
  [7, five, 1],
  [-2, five, 0],
  [2, five, 0.25],
  [3, { min: 3, max: 3, step: 1 }, 0],
])('the value %d on %o is drawn at %d', (value, scale, ratio) => {
  expect(valueToRatio(value, scale)).toBe(ratio);
});

test('a mark stands at each step', () => {
  expect(ticksOf(five)).toEqual([1, 2, 3, 4, 5]);
  expect(ticksOf({ min: 0, max: 10, step: 4 })).toEqual([0, 4, 8]);
  expect(ticksOf({ min: 0, max: 1e9, step: 1 })).toEqual([]);
});

/** Follows a drag over the values. */
function drag(bounds: RangeBounds, ...values: number[]): RangeBounds {
  let knob: Knob | undefined;
  for (const value of values) {
    knob = knobFor(value, bounds, knob);
    bounds = { ...bounds, [knob]: value };
  }
  return bounds;
}

test.each([
  [{ lower: 2, upper: 4 }, [3], { lower: 2, upper: 3 }],
  [{ lower: 2, upper: 4 }, [3, 2], { lower: 2, upper: 2 }],
  [{ lower: 2, upper: 4 }, [3, 2, 1], { lower: 1, upper: 2 }],
  [{ lower: 2, upper: 3 }, [3, 1], { lower: 1, upper: 3 }],
  [{ lower: 1, upper: 3 }, [1, 5], { lower: 1, upper: 5 }],
])('from %o over %o the knobs come to %o', (from, over, to) => {
  expect(drag(from, ...over)).toEqual(to);
});
