import type { Waiting } from '../../shared/coroutine.ts';
import { lineOf } from '../../shared/line.ts';
import type { Session } from '../../server/core/session/session.ts';

/** How often strangers may try something. */
interface Limit {
  minutes: number;
  connection: number;
  /** Many may sit behind one. */
  address: number;
  /** For one member, whoever asks. */
  member?: number;
}

const limits = {
  /** Wrong passwords. */
  login: { minutes: 10, connection: 20, address: 200 },
  /** Passwords mailed on request; each replaces the one before. */
  recovery: { minutes: 60, connection: 5, address: 20, member: 5 },
  /** Questions whether an e-mail is that of a member. */
  question: { minutes: 10, connection: 20, address: 100 },
  /** New members; each gets a mail, and others hear the nickname. */
  signUp: { minutes: 60, connection: 5, address: 60 },
  /** Pictures from phones; each comes on a connection of its own. */
  photo: { minutes: 60, connection: 1, address: 60 },
  /** Pictures that a member has taken or chosen in a browser. */
  upload: { minutes: 60, connection: 60, address: 300 },
} satisfies Record<string, Limit>;

type Limited = keyof typeof limits;

interface Count {
  tries: number;
  readonly until: number;
}

const counts = new Map<string, Count>();

function countersOf({ id, device }: Session, what: Limited, member?: string): [key: string, most: number][] {
  const limit: Limit = limits[what];
  const counters: [string, number][] = [[`${what} of ${id}`, limit.connection]];
  if (device.ipAddress) counters.push([`${what} from ${lineOf(device.ipAddress)}`, limit.address]);
  if (limit.member) counters.push([`${what} for ${member}`, limit.member]);
  return counters;
}

const current = (key: string): Count | undefined => {
  const count = counts.get(key);
  return count && count.until > performance.now() ? count : undefined;
};

export const isTooMuch = (app: Session, what: Limited, member?: string): boolean =>
  countersOf(app, what, member).some(([key, most]) => (current(key)?.tries ?? 0) >= most);

/** Counts a try, and gives what takes the count back; nothing when it is one too many. */
export function countTry(app: Session, what: Limited, member?: string): (() => void) | undefined {
  for (const key of counts.keys()) if (!current(key)) counts.delete(key);
  if (isTooMuch(app, what, member)) return undefined;
  const counted = countersOf(app, what, member).map(([key]) => {
    const count = counts.get(key) ?? {
      tries: 0,
      until: performance.now() + limits[what].minutes * 60_000,
    };
    count.tries++;
    counts.set(key, count);
    return count;
  });
  return () => {
    for (const count of counted) count.tries--;
  };
}

interface Try<T> {
  what: Limited;
  member?: string;
  /** What comes of a try that is one too many. */
  tooMany: () => T;
  /** Whether a result counts; without this each does. */
  counts?: (result: T) => boolean;
}

/** Does the work of a try. It counts from before the work on, as many may come at once, and not when the work fails. */
export function* limited<T>(
  app: Session,
  { what, member, tooMany, counts: doesCount = () => true }: Try<T>,
  work: () => Waiting<T>,
): Generator<unknown, T, any> {
  const takeBack = countTry(app, what, member);
  if (!takeBack) return tooMany();
  let isCounted = false;
  try {
    const result = yield* work();
    isCounted = doesCount(result);
    return result;
  } finally {
    if (!isCounted) takeBack();
  }
}
