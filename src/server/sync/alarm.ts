import { after, type Timer } from '../../shared/timers.ts';

/** One timer at a time: a new one takes the place of the one that runs. */
export class Alarm {
  #timer: Timer | undefined;

  get isSet(): boolean {
    return this.#timer !== undefined;
  }
  set(ms: number, ring: () => void): void {
    this.stop();
    this.#timer = after(ms, () => {
      this.#timer = undefined;
      ring();
    });
  }
  stop(): void {
    this.#timer?.stop();
    this.#timer = undefined;
  }
}

/** Says when to try again what has failed: after a pause that doubles each time. */
export class Retry extends Alarm {
  readonly #first: number;
  readonly #longest: number;
  #pause: number;

  constructor(first: number, longest: number) {
    super();
    this.#first = this.#pause = first;
    this.#longest = longest;
  }
  plan(ring: () => void): void {
    this.set(this.#pause, ring);
    this.#pause = Math.min(this.#pause * 2, this.#longest);
  }
  /** It has worked, or may work now: the next failure counts as the first. */
  reset(): void {
    this.stop();
    this.#pause = this.#first;
  }
}

/** For what a phone can't store: one that is full fails each time, and its member pays for all that comes again. */
export const patientRetry = (): Retry => new Retry(5000, 600_000);
