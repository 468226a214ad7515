import { wait, type Waiting } from '../../../shared/coroutine.ts';
import { nextTurn } from '../../../shared/next-turn.ts';

/** Something of which one attempt may run at a time. Whoever comes meanwhile waits for its end and looks again. */
export class Single {
  #waiting: (() => void)[] | undefined;

  get running(): boolean {
    return this.#waiting !== undefined;
  }

  *run<T>(attempt: Waiting<T>): Generator<unknown, T, any> {
    this.#waiting = [];
    try {
      return yield* attempt;
    } finally {
      const waiting = this.#waiting;
      this.#waiting = undefined;
      for (const goOn of waiting) nextTurn(goOn);
    }
  }

  /** Waits until the running attempt has ended; those who wait go on in their order, from the next turn on. */
  *ended(): Generator<unknown, void, any> {
    yield* wait<void>((resume) => void this.#waiting!.push(() => resume()));
  }
}
