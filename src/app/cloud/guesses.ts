import { wait, type Waiting } from '../../shared/coroutine.ts';
import { lineOf } from '../../shared/line.ts';
import { after } from '../../shared/timers.ts';
import type { Session } from '../../server/core/session/session.ts';

/**
 * Guesses at one member's password. After a few that were wrong, wherever they came from, each line has to pause before its next
 * one. Lines do not wait for each other: else whoever guesses from many would keep the member out.
 */

const free = 10;
const pause = 5000;
/** Milliseconds until wrong guesses are forgotten. */
const memory = 600_000;

interface Guesses {
  /** Those that were wrong, and those that are being checked. */
  count: number;
  readonly until: number;
  /** When the last guess of each line has its turn. */
  readonly turns: Map<string, number>;
}

const guesses = new Map<string, Guesses>();

function guessesAt(member: string): Guesses {
  const now = performance.now();
  for (const [code, { until }] of guesses) if (until <= now) guesses.delete(code);
  const known = guesses.get(member) ?? { count: 0, until: now + memory, turns: new Map() };
  guesses.set(member, known);
  return known;
}

/** Checks a password when its turn has come. */
export function* guess(
  app: Session,
  member: string,
  check: (hasWaited: boolean) => Waiting<boolean>,
): Generator<unknown, boolean, any> {
  const known = guessesAt(member);
  const hasToWait = known.count >= free;
  if (hasToWait) yield* turn(app, known);
  if (app.terminating) return false;
  known.count++;
  let isWrong = false;
  try {
    isWrong = !(yield* check(hasToWait));
    return !isWrong;
  } finally {
    if (!isWrong) known.count--;
  }
}

function turn({ device }: Session, { turns }: Guesses): Waiting<void> {
  const line = lineOf(device.ipAddress ?? '');
  const now = performance.now();
  const next = Math.max(turns.get(line) ?? 0, now) + pause;
  turns.set(line, next);
  return wait<void>((resume) => void after(next - now, () => resume()));
}
