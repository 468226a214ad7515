import { nextTurn } from '../../../shared/next-turn.ts';
import { stamp } from '../../../shared/waiting-methods.ts';
import { Observer } from '../ui/observe/observer.ts';

/**
 * Ways to run somebody else's code. Take
 * - `yield*` for whatever a star method waits for, and `run` (shared/coroutine) where a plain function starts it;
 * - `invoke` (shared/waiting-methods) for a hook that may wait, take a callback, or do neither;
 * - `guarded` for a hook whose failure must not stop what you do, such as closing the next screen;
 * - `later` for code of an app that runs when this turn is over, and `raiseLater` for an error that nobody waits for;
 * - `nextTurn` (shared/next-turn) for the framework's own work: no app's changes are looked for afterwards.
 */

/** Runs code of an app on the next turn: its changes are noticed, and its error names the session. */
export function later({ id }: { id: string }, code: () => void): void {
  nextTurn(() => {
    Observer.markObservers();
    try {
      code();
    } catch (error) {
      throw stamp(error, id);
    }
  });
}

/** Hands an error to the process-wide handler, while the caller's own work goes on. */
export function raiseLater(app: { id: string }, error: unknown): void {
  later(app, () => {
    throw error;
  });
}

/** Runs code of an app whose failure must not stop the caller. */
export function guarded(app: { id: string }, code: () => void): void {
  try {
    code();
  } catch (error) {
    raiseLater(app, error);
  }
}
