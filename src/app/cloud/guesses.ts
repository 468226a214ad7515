import { wait, type Waiting } from '../../shared/coroutine.ts';
import { lineOf } from '../../shared/line.ts';
import { after, type Timer } from '../../shared/timers.ts';
import type { Session } from '../../server/core/session/session.ts';

/**
 * Guesses at one member's password. After a few that were wrong the next ones are checked one by one, with a pause between them,
 * from however many addresses they come. The member is among those who wait, and must not wait for them all: whoever has tried
 * least goes first.
 */

const free = 10;
const pause = 5000;
/** Milliseconds until wrong guesses are forgotten. */
const memory = 600_000;

interface Guesses {
  /** How many were wrong or are being checked, by the line they came from. */
  readonly byLine: Map<string, number>;
  readonly until: number;
  readonly waiting: { app: Session; goOn: () => void }[];
  /** The next one goes when this has run. */
  timer?: Timer | undefined;
}

const guesses = new Map<string, Guesses>();

const lineBehind = ({ device }: Session): string => lineOf(device.ipAddress ?? '');
const sumOf = ({ byLine }: Guesses): number => [...byLine.values()].reduce((sum, count) => sum + count, 0);

function guessesAt(member: string): Guesses {
  const now = performance.now();
  for (const [code, { until, waiting }] of guesses) if (until < now && !waiting.length) guesses.delete(code);
  const known = guesses.get(member) ?? { byLine: new Map(), until: now + memory, waiting: [] };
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
  const hasToWait = known.waiting.length > 0 || sumOf(known) >= free;
  if (hasToWait) yield* turn(app, known);
  if (app.terminating) return false;
  const line = lineBehind(app);
  const count = (change: number): void => void known.byLine.set(line, (known.byLine.get(line) ?? 0) + change);
  count(1);
  let isWrong = false;
  try {
    isWrong = !(yield* check(hasToWait));
    return !isWrong;
  } finally {
    if (!isWrong) {
      count(-1);
      if (sumOf(known) < free) letOneGo(known); // a member with many devices waits only for wrong passwords
    }
  }
}

const turn = (app: Session, known: Guesses): Waiting<void> =>
  wait<void>((resume) => {
    known.waiting.push({ app, goOn: () => resume() });
    known.timer ??= after(pause, () => goOnPacing(known));
  });

function goOnPacing(known: Guesses): void {
  known.timer = known.waiting.length > 1 ? after(pause, () => goOnPacing(known)) : undefined;
  letOneGo(known);
}

function letOneGo({ waiting, byLine }: Guesses): void {
  const triesOf = ({ app }: { app: Session }): number => byLine.get(lineBehind(app)) ?? 0;
  const there = waiting.filter(({ app }) => !app.terminating);
  const gone = waiting.filter(({ app }) => app.terminating);
  const next = there.toSorted((one, other) => triesOf(one) - triesOf(other))[0];
  waiting.splice(0, waiting.length, ...there.filter((each) => each !== next));
  for (const { goOn } of gone) goOn();
  next?.goOn();
}
