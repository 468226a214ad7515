/** Runs asynchronous jobs one after another; a job that fails does not hold up those behind it. */
export class Queue {
  #last: Promise<unknown> = Promise.resolve();

  /** Starts the job when all earlier ones have ended, and answers with its outcome. */
  run<T>(job: () => T | Promise<T>): Promise<T> {
    const outcome = this.#last.then(job);
    this.#last = outcome.catch(() => {});
    return outcome;
  }
}

/** Runs so many jobs at once. The others wait in their order for a lane that gets free. */
export class Lanes {
  #free: number;
  #waiting: (() => void)[] = [];
  /** Those of them that have waited longest, the first one last: a hundred thousand may wait. */
  #next: (() => void)[] = [];

  constructor(count: number) {
    this.#free = count;
  }

  async run<T>(job: () => T | Promise<T>): Promise<T> {
    if (this.#free) this.#free--;
    else await new Promise<void>((goOn) => void this.#waiting.push(goOn));
    try {
      return await job();
    } finally {
      if (!this.#next.length) [this.#next, this.#waiting] = [this.#waiting.reverse(), this.#next];
      const next = this.#next.pop();
      if (next) next();
      else this.#free++;
    }
  }
}

/** Runs jobs on the same things in the order in which they came, and all others side by side. */
export class Queues {
  readonly #last = new Map<string, Promise<unknown>>();

  /** Starts the job when all earlier ones on any of these things have ended, and answers with its outcome. */
  run<T>(things: readonly string[], job: () => T | Promise<T>): Promise<T> {
    const earlier = things.map((thing) => this.#last.get(thing) ?? Promise.resolve());
    const outcome = Promise.all(earlier).then(job);
    const end = outcome.catch(() => {});
    for (const thing of things) this.#last.set(thing, end);
    void end.then(() => {
      for (const thing of things) if (this.#last.get(thing) === end) this.#last.delete(thing);
    });
    return outcome;
  }
}
