import { Share, Turns } from '../../../shared/shares.ts';
import { after } from '../../../shared/timers.ts';

interface Waiter {
  enter(): void;
  isGone: boolean;
}

/** What nobody in particular has asked for waits like a group that has used little. */
const ownWork = new Share(500);

/** So many places for many: when all are taken, the next free one goes to whoever has used the least of the process lately. */
class Room {
  #free: number;
  readonly #turns = new Turns<Share>();
  readonly #waiting = new Map<Share, Waiter[]>();

  constructor(count: number) {
    this.#free = count;
  }

  async enter(who: Share, patience: number, failure: string): Promise<void> {
    if (this.#free) {
      this.#free--;
      return;
    }
    await new Promise<void>((resolve, reject) => {
      const late = after(patience, () => {
        waiter.isGone = true;
        reject(new Error(failure));
      });
      const waiter: Waiter = { isGone: false, enter: () => (late.stop(), resolve()) };
      const all = this.#waiting.get(who);
      if (all) all.push(waiter);
      else {
        this.#waiting.set(who, [waiter]);
        this.#turns.add(who, performance.now());
      }
    });
  }

  leave(): void {
    const next = this.#next();
    if (next) next.enter();
    else this.#free++;
  }

  #next(): Waiter | undefined {
    while (!this.#turns.isEmpty) {
      const who = this.#turns.next()!;
      const all = this.#waiting.get(who)!.filter(({ isGone }) => !isGone);
      const next = all.shift();
      if (all.length) {
        this.#waiting.set(who, all);
        this.#turns.add(who, performance.now());
      } else this.#waiting.delete(who);
      if (next) return next;
    }
    return undefined;
  }
}

/**
 * Places for something of which there can be only so many at a time, such as connections to the database. Nobody takes more than half,
 * or one who asks for much would keep all others from it: whoever has a place may have to wait for the processor, too.
 */
export class Places {
  readonly #count: number;
  readonly #patience: number;
  readonly #failure: string;
  readonly #all: Room;
  readonly #halves = new WeakMap<Share, Room>();

  /** Whoever has waited for `patience` milliseconds gets an error that begins with `failure`. */
  constructor(count: number, patience: number, failure: string) {
    this.#count = count;
    this.#patience = patience;
    this.#failure = `${failure} within ${patience / 1000} s`;
    this.#all = new Room(count);
  }

  /** Gives what makes the place free again. */
  async take(who: Share = ownWork): Promise<() => void> {
    const rooms = who === ownWork ? [this.#all] : [this.#halfOf(who), this.#all];
    const taken: Room[] = [];
    const end = performance.now() + this.#patience;
    const leave = (): void => {
      for (const room of taken.splice(0)) room.leave();
    };
    try {
      for (const room of rooms) {
        await room.enter(who, end - performance.now(), this.#failure);
        taken.push(room);
      }
    } catch (error) {
      leave();
      throw error;
    }
    return leave;
  }

  /** That of the largest share of which they are a part. */
  #halfOf(who: Share): Room {
    let group = who;
    while (group.within) group = group.within;
    const known = this.#halves.get(group) ?? new Room(Math.ceil(this.#count / 2));
    this.#halves.set(group, known);
    return known;
  }
}
