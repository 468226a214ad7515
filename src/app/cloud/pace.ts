import type { Session } from '../../server/core/session/session.ts';

/** How often strangers may try something: on one connection, and from one address, behind which many may sit. */
const limits = {
  /** Wrong passwords. */
  login: { minutes: 10, connection: 20, address: 200 },
  /** Passwords mailed on request; each replaces the one before. */
  recovery: { minutes: 60, connection: 5, address: 20 },
  /** New members; each gets a mail, and others hear the nickname. */
  signUp: { minutes: 60, connection: 5, address: 60 },
  /** Pictures; each comes on a connection of its own. */
  photo: { minutes: 60, connection: 1, address: 60 },
};

const counts = new Map<string, { tries: number; until: number }>();

function countersOf({ id, device }: Session, what: keyof typeof limits): [key: string, most: number][] {
  const { connection, address } = limits[what];
  const own: [string, number] = [`${what} of ${id}`, connection];
  return device.ipAddress ? [own, [`${what} from ${device.ipAddress}`, address]] : [own];
}

const current = (key: string) => {
  const count = counts.get(key);
  return count && count.until > performance.now() ? count : undefined;
};

export const isTooMuch = (app: Session, what: keyof typeof limits): boolean =>
  countersOf(app, what).some(([key, most]) => (current(key)?.tries ?? 0) >= most);

export function countTry(app: Session, what: keyof typeof limits): void {
  for (const key of counts.keys()) if (!current(key)) counts.delete(key);
  for (const [key] of countersOf(app, what)) {
    const count = current(key) ?? { tries: 0, until: performance.now() + limits[what].minutes * 60_000 };
    count.tries++;
    counts.set(key, count);
  }
}
