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
  /** New members; each gets a mail, and others hear the nickname. */
  signUp: { minutes: 60, connection: 5, address: 60 },
  /** Pictures; each comes on a connection of its own. */
  photo: { minutes: 60, connection: 1, address: 60 },
} satisfies Record<string, Limit>;

type Try = [app: Session, what: keyof typeof limits, member?: string];

const counts = new Map<string, { tries: number; until: number }>();

function countersOf(...[{ id, device }, what, member]: Try): [key: string, most: number][] {
  const limit: Limit = limits[what];
  const counters: [string, number][] = [[`${what} of ${id}`, limit.connection]];
  if (device.ipAddress) counters.push([`${what} from ${device.ipAddress}`, limit.address]);
  if (limit.member) counters.push([`${what} for ${member}`, limit.member]);
  return counters;
}

const current = (key: string) => {
  const count = counts.get(key);
  return count && count.until > performance.now() ? count : undefined;
};

export const isTooMuch = (...[app, what, member]: Try): boolean =>
  countersOf(app, what, member).some(([key, most]) => (current(key)?.tries ?? 0) >= most);

export function countTry(...[app, what, member]: Try): void {
  for (const key of counts.keys()) if (!current(key)) counts.delete(key);
  for (const [key] of countersOf(app, what, member)) {
    const count = current(key) ?? { tries: 0, until: performance.now() + limits[what].minutes * 60_000 };
    count.tries++;
    counts.set(key, count);
  }
}
