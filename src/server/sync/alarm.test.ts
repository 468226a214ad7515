import { expect, test, vi } from 'vitest';
import { patientRetry } from './alarm.ts';

test('a phone tries again after 5 seconds, then after twice as long, at last every ten minutes', () => {
  vi.useFakeTimers();
  const retry = patientRetry();
  const start = Date.now();
  const tries: number[] = [];
  const fail = (): void => {
    tries.push((Date.now() - start) / 1000);
    retry.plan(fail);
  };
  fail();
  vi.advanceTimersByTime(40 * 60_000);
  expect(tries).toEqual([0, 5, 15, 35, 75, 155, 315, 635, 1235, 1835]);
  retry.reset();
  vi.advanceTimersByTime(60 * 60_000);
  expect(tries).toHaveLength(10);
  fail();
  vi.advanceTimersByTime(5000);
  expect(tries).toHaveLength(12);
  vi.useRealTimers();
});
