import type { Session } from '../../server/core/session/session.ts';

/** The run of a button's handler. */
export interface Tap {
  readonly button: string;
  /** The question with which the handler has begun, until somebody answers it. */
  question?: string | undefined;
}

/**
 * Which buttons' handlers run: a tap on such a button is one too many. A handler that begins with a question counts from
 * the answer on; a tap before that asks anew, since the first question may never have arrived.
 */
export class Taps {
  private readonly app: Session;
  private readonly running = new Map<string, Tap>();
  private starting: Tap | undefined;

  constructor(app: Session) {
    this.app = app;
  }

  /** Gives nothing when the button's handler runs. */
  begin(button: string): Tap | undefined {
    const earlier = this.running.get(button);
    if (earlier && !earlier.question) return undefined;
    if (earlier?.question) this.app.popupBoxReturn({ cbId: earlier.question, res: null });
    const tap: Tap = { button };
    this.running.set(button, tap);
    return tap;
  }
  /** Runs the handler until it waits for the first time. */
  start<T>(tap: Tap, handler: () => T): T {
    const outer = this.starting;
    this.starting = tap;
    try {
      return handler();
    } finally {
      this.starting = outer;
    }
  }
  end(tap: Tap): void {
    if (this.running.get(tap.button) === tap) this.running.delete(tap.button);
  }
  /** A question opens; gives what to call once it is answered. */
  asks(cbId: string | undefined): () => void {
    const tap = this.starting;
    if (!tap) return () => {};
    tap.question = cbId;
    return () => (tap.question = undefined);
  }
  /** The client has started anew: what it was asked is gone. */
  forget(): void {
    this.running.clear();
  }
}
