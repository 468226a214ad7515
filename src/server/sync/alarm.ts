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
