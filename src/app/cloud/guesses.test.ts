import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Session } from '../../server/core/session/session.ts';
import { run, wait, type Waiting } from '../../shared/coroutine.ts';
import { guess } from './guesses.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const answer = (isRight: boolean) => (): Waiting<boolean> =>
  wait((resume) => void setTimeout(resume, 1, isRight));

test('however many guess at once, each line has to pause, and the member gets in meanwhile', () => {
  const answered: string[] = [];
  const enter = (who: string, ipAddress: string, isRight = false): void => {
    const app = { device: { ipAddress } } as unknown as Session;
    run(guess(app, 'ada', answer(isRight)), (result) => answered.push(`${who} ${result}`));
  };
  for (let i = 0; i < 100; i++) {
    enter('thief', '192.0.2.1');
    enter('thief', `2001:db8::${i}`);
  }
  vi.advanceTimersByTime(4000);
  expect(answered).toHaveLength(10);
  enter('ada', '192.0.2.2', true);
  vi.advanceTimersByTime(5100);
  expect(answered.slice(10)).toEqual(['thief false', 'thief false', 'ada true']);
  vi.advanceTimersByTime(60_000);
  expect(answered).toHaveLength(13 + 2 * 12);
});

test('right passwords do not slow down the next ones', () => {
  const results: unknown[] = [];
  const app = { device: {} } as unknown as Session;
  for (let i = 0; i < 30; i++) {
    run(guess(app, 'bea', answer(true)), (result) => results.push(result));
    vi.advanceTimersByTime(1);
  }
  expect(results).toEqual(Array.from({ length: 30 }, () => true));
});
