/** Counts events against a steady allowance; a short burst may use up what was saved in five seconds. */
export class Pace {
  readonly #perSecond: number;
  #saved: number;
  #at: number;

  constructor(perSecond: number, now = Date.now()) {
    this.#perSecond = perSecond;
    this.#saved = perSecond * 5;
    this.#at = now;
  }

  allows(count: number, now = Date.now()): boolean {
    const earned = ((now - this.#at) / 1000) * this.#perSecond;
    this.#saved = Math.min(this.#saved + earned, this.#perSecond * 5) - count;
    this.#at = now;
    return this.#saved >= 0;
  }
}
