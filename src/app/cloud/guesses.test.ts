import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Session } from '../../server/core/session/session.ts';
import { run, wait, type Waiting } from '../../shared/coroutine.ts';
import { guess } from './guesses.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const from = (ipAddress: string): Session => ({ device: { ipAddress } }) as unknown as Session;
const answer = (isRight: boolean) => (): Waiting<boolean> =>
  wait((resume) => void setTimeout(resume, 1, isRight));

test('however many guess at once, they are checked one by one, and the member is soon among them', () => {
  const checked: string[] = [];
  const enter = (app: Session, who: string, isRight = false): void =>
    run(guess(app, 'ada', answer(isRight)), () => checked.push(who));
  for (let i = 0; i < 200; i++) enter(from(i % 2 ? '192.0.2.1' : `2001:db8::${i}`), 'thief');
  vi.advanceTimersByTime(4000);
  expect(checked).toHaveLength(10);
  enter(from('192.0.2.2'), 'ada', true);
  const gone = from('192.0.2.3');
  enter(gone, 'gone');
  gone.terminating = true;
  vi.advanceTimersByTime(1100);
  expect(checked.slice(10)).toEqual(['gone', 'ada']);
  vi.advanceTimersByTime(60_000);
  expect(checked).toHaveLength(12 + 12);
});

test('right passwords cost nothing, and hold up nobody', () => {
  const results: unknown[] = [];
  for (let i = 0; i < 100; i++) {
    run(guess(from('192.0.2.1'), 'bea', answer(true)), (result) => results.push(result));
  }
  vi.advanceTimersByTime(100);
  expect(results).toEqual(Array.from({ length: 100 }, () => true));
});
