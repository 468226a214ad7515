import { Queue } from '../../shared/queue.ts';
import type { RestOptions } from '../../shared/wire/parent-message.ts';

/** What an app process answers to an HTTP request. */
export interface Answer {
  code: number;
  text?: unknown;
  options?: RestOptions;
}

interface Line {
  queue: Queue;
  waiting: number;
  current?: (answer: Answer) => void;
}

/**
 * HTTP requests that wait for their session. An answer names only the session, so each session gets its requests one
 * at a time.
 */
export class Answers {
  readonly #lines = new Map<string, Line>();
  readonly #patience: number;

  constructor(patience: number) {
    this.#patience = patience;
  }

  /** Sends the request when its turn has come. Without an answer in time it is a 504. */
  async ask(sid: string, send: () => void): Promise<Answer> {
    let line = this.#lines.get(sid);
    if (!line) this.#lines.set(sid, (line = { queue: new Queue(), waiting: 0 }));
    line.waiting++;
    try {
      return await line.queue.run(() => this.#turn(line, send));
    } finally {
      if (!--line.waiting) this.#lines.delete(sid);
    }
  }

  /** Hands an answer to the request that waits; false when none does. */
  give(sid: string, answer: Answer): boolean {
    const current = this.#lines.get(sid)?.current;
    current?.(answer);
    return current !== undefined;
  }

  #turn(line: Line, send: () => void): Promise<Answer> {
    return new Promise((resolve) => {
      const late = setTimeout(
        () => line.current?.({ code: 504, text: 'The app did not answer.' }),
        this.#patience,
      );
      line.current = (answer) => {
        clearTimeout(late);
        delete line.current;
        resolve(answer);
      };
      send();
    });
  }
}
