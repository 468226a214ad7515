import { nextTurn } from '../../../shared/next-turn.ts';
import { stamp } from '../../../shared/waiting-methods.ts';
import { Observer } from '../ui/observe/observer.ts';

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
