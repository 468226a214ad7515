/** What limits count with: so much within a time, or so much at the same time. No clock that somebody sets counts here. */

/** What may be saved up for a burst, in seconds. */
const burst = 5;

/** Counts something against a steady allowance. */
export class Pace {
  readonly #perSecond: number;
  readonly #most: number;
  #saved: number;
  #at: number;

  constructor(perSecond: number, seconds = burst, now = performance.now()) {
    this.#perSecond = perSecond;
    this.#most = perSecond * seconds;
    this.#saved = this.#most;
    this.#at = now;
  }

  /** Counts it in any case; false when there was not enough for it. */
  allows(count: number, now = performance.now()): boolean {
    this.#saved = this.left(now) - count;
    this.#at = now;
    return this.#saved >= 0;
  }

  /** What can be used at once; less than nothing when too much was. */
  left(now = performance.now()): number {
    return Math.min(this.#saved + ((now - this.#at) / 1000) * this.#perSecond, this.#most);
  }

  /** Milliseconds until what was used too early is earned. */
  owed(now = performance.now()): number {
    return Math.max(0, (-this.left(now) / this.#perSecond) * 1000);
  }

  isUnused(now = performance.now()): boolean {
    return this.left(now) === this.#most;
  }
}

/** An allowance for each of those who are counted. It outlasts their connections: whoever connects anew has no new one. */
export class Paces {
  readonly #perSecond: number;
  readonly #seconds: number;
  readonly #paces = new Map<string, Pace>();

  constructor(perSecond: number, seconds = burst) {
    this.#perSecond = perSecond;
    this.#seconds = seconds;
  }

  of(who: string): Pace {
    const known = this.#paces.get(who);
    if (known) return known;
    for (const [other, pace] of this.#paces) if (pace.isUnused()) this.#paces.delete(other);
    const pace = new Pace(this.#perSecond, this.#seconds);
    this.#paces.set(who, pace);
    return pace;
  }
}

/**
 * What each network line has here at the same time. When it is too much, the oldest that nobody needs makes room: a newcomer may be a
 * member who shares the line with a stranger.
 */
export class Crowd<T> {
  readonly #most: number;
  readonly #rules: CrowdRules<T>;
  readonly #lines = new Map<string, Set<T>>();

  constructor(most: number, rules: CrowdRules<T>) {
    this.#most = most;
    this.#rules = rules;
  }

  /** The oldest comes first. */
  of(line: string): T[] {
    return [...(this.#lines.get(line) ?? [])];
  }

  /** Takes the newcomer in, or looks again at one who has grown. */
  add(line: string, one: T): void {
    const { isNeeded, end, sizeOf } = this.#rules;
    const all = (this.#lines.get(line) ?? new Set<T>()).add(one);
    this.#lines.set(line, all);
    const size = sizeOf ? [...all].reduce((sum, each) => sum + sizeOf(each), 0) : all.size;
    if (size <= this.#most) return;
    const leaving = [...all].find((each) => !isNeeded(each)) ?? one;
    this.delete(line, leaving);
    end(leaving);
  }

  delete(line: string, one: T): void {
    const all = this.#lines.get(line);
    if (all?.delete(one) && !all.size) this.#lines.delete(line);
  }
}

interface CrowdRules<T> {
  readonly isNeeded: (one: T) => boolean;
  /** Ends one who has to go. */
  readonly end: (one: T) => void;
  /** Without this, each counts as one. */
  readonly sizeOf?: (one: T) => number;
}
