import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ease, tween } from './tween.ts';

test.each([
  ['linear', 0.25],
  ['easeTo', 0.7071],
  ['easeFrom', 0.0039],
  ['easeInCubic', 0.0156],
  ['easeOutQuad', 0.4375],
  ['easeInOutQuad', 0.125],
  ['no such curve', 0.4375],
])('%s has done its part after a quarter of the time', (name, part) => {
  expect(ease(name, 0.25)).toBeCloseTo(part, 4);
  expect([ease(name, 0), ease(name, 1)]).toEqual([0, 1]);
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a tween ends exactly at its value, and a stopped one does nothing more', () => {
  const values: number[] = [];
  const done = vi.fn();
  tween({ from: 10, to: 20, duration: 100, easing: 'linear', step: (value) => values.push(value), done });
  vi.advanceTimersByTime(200);
  expect(values.length).toBeGreaterThan(3);
  expect(values).toEqual([...values].sort((a, b) => a - b));
  expect(values.at(-1)).toBe(20);
  expect(done).toHaveBeenCalledTimes(1);

  const step = vi.fn();
  const stop = tween({ from: 0, to: 1, duration: 100, step, done });
  vi.advanceTimersByTime(50);
  const steps = step.mock.calls.length;
  stop();
  vi.advanceTimersByTime(200);
  expect(step).toHaveBeenCalledTimes(steps);
  expect(done).toHaveBeenCalledTimes(1);
});
