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
