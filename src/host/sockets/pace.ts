import { lineOf } from '../../shared/line.ts';

/** What may be saved up for a burst. */
const seconds = 5;

/** Counts something against a steady allowance. The clock is one that nobody sets. */
export class Pace {
  readonly #perSecond: number;
  #saved: number;
  #at: number;

  constructor(perSecond: number, now = performance.now()) {
    this.#perSecond = perSecond;
    this.#saved = perSecond * seconds;
    this.#at = now;
  }

  /** Counts it in any case; false when there was not enough for it. */
  allows(count: number, now = performance.now()): boolean {
    this.#saved = this.#savedBy(now) - count;
    this.#at = now;
    return this.#saved >= 0;
  }

  /** Milliseconds until what was used too early is earned. */
  owed(now = performance.now()): number {
    return Math.max(0, (-this.#savedBy(now) / this.#perSecond) * 1000);
  }

  isUnused(now = performance.now()): boolean {
    return this.#savedBy(now) === this.#perSecond * seconds;
  }

  #savedBy(now: number): number {
    const earned = ((now - this.#at) / 1000) * this.#perSecond;
    return Math.min(this.#saved + earned, this.#perSecond * seconds);
  }
}

/** One allowance for each network line, which outlasts its sockets: whoever connects anew has no new one. */
export class SharedPaces {
  readonly #perSecond: number;
  readonly #paces = new Map<string, Pace>();

  constructor(perSecond: number) {
    this.#perSecond = perSecond;
  }

  of(address: string): Pace {
    const line = lineOf(address);
    const known = this.#paces.get(line);
    if (known) return known;
    for (const [other, pace] of this.#paces) if (pace.isUnused()) this.#paces.delete(other);
    const pace = new Pace(this.#perSecond);
    this.#paces.set(line, pace);
    return pace;
  }
}
