import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Session } from '../../server/core/session/session.ts';
import { run, wait, type Waiting } from '../../shared/coroutine.ts';
import { awaitTry, countTry, limited } from './pace.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.advanceTimersByTime(3_600_000); // nothing counts any more
  vi.useRealTimers();
});

let count = 0;
const connect = (ipAddress: string): Session => ({ id: `${++count}`, device: { ipAddress } }) as never;

const answer = (isRight: boolean) => (): Waiting<boolean> =>
  wait((resume) => void setTimeout(resume, 1, isRight));

test.each(['login', 'guess'] as const)(
  'after many wrong passwords (%s) each connection has to pause, and nobody stands behind the tries of others',
  (what) => {
    const answered: string[] = [];
    const enter = (who: string, app: Session, isRight = false): void => {
      const limit = { what, member: 'ada', tooMany: () => null, counts: (result: unknown) => !result };
      run(limited<boolean | null>(app, limit, answer(isRight)), (result) =>
        answered.push(`${who} ${result}`),
      );
    };
    for (let i = 0; i < 200; i++) enter('thief', connect('192.0.2.1'));
    vi.advanceTimersByTime(6000);
    const thief = connect('192.0.2.1');
    answered.length = 0;
    for (let i = 0; i < 20; i++) enter('thief', thief);
    enter('ada', connect('192.0.2.1'), true);
    expect(answered).toEqual(Array.from({ length: 15 }, () => 'thief null')); // nobody waits that long
    vi.advanceTimersByTime(5100);
    expect(answered.slice(15)).toEqual(['thief false', 'ada true']);
    vi.advanceTimersByTime(60_000);
    expect(answered).toHaveLength(21);
  },
);

test('what comes out well does not slow down the next tries', () => {
  const results: unknown[] = [];
  const app = connect('192.0.2.1');
  const limit = { what: 'login', tooMany: () => null, counts: (isRight: unknown) => !isRight } as const;
  for (let i = 0; i < 30; i++) {
    run(limited<boolean | null>(app, limit, answer(true)), (result) => results.push(result));
    vi.advanceTimersByTime(1);
  }
  expect(results).toEqual(Array.from({ length: 30 }, () => true));
});

test('an evening at the clubhouse: one person asks too much, and those beside go on', () => {
  const tries = (what: Parameters<typeof countTry>[1], times: number, member?: string): number => {
    const app = connect('192.0.2.1');
    return Array.from({ length: times }, () => countTry(app, what, member)).filter(Boolean).length;
  };
  expect(tries('question', 1000)).toBe(40);
  for (const [what, most] of [
    ['booking', 20],
    ['password', 10],
    ['save', 200],
  ] as const)
    expect([what, tries(what, 1000, 'eve')]).toEqual([what, most]);
  expect(tries('signUp', 6)).toBe(6); // a family shares a phone
  for (let i = 0; i < 55; i++) {
    const each = [
      tries('question', 4),
      tries('signUp', 1),
      tries('booking', 1, `${i}`),
      tries('save', 40, `${i}`),
    ];
    expect(each).toEqual([4, 1, 1, 40]);
  }
});

test.each(['signUp', 'question', 'recovery'] as const)(
  'whoever uses up what a line may do (%s) only makes the others there wait a little',
  (what) => {
    const floods = (): boolean => Boolean(countTry(connect('192.0.2.1'), what));
    while (floods());
    const admitted: string[] = [];
    for (const who of ['ada', 'bice'])
      run(awaitTry(connect('192.0.2.1'), { what }), (entry) => admitted.push(`${who} ${Boolean(entry)}`));
    expect(admitted).toEqual([]);
    vi.advanceTimersByTime(20_000);
    expect(admitted).toEqual(['ada true', 'bice true']);
  },
);
