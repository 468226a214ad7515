import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { every } from './timers.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const month = 30 * 86_400_000;

test.each([
  ['a second', 1000, 60],
  ['a month', month, 0],
  ['no time', Number.NaN, 0],
  ['zero', 0, 0],
])('a timer with an interval of %s ticks so often in a minute', (_, interval, ticks) => {
  const code = vi.fn();
  const timer = every(interval, code);
  vi.advanceTimersByTime(60_000);
  expect(code).toHaveBeenCalledTimes(ticks);
  timer.stop();
});
