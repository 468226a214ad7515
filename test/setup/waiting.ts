import { run, type Waiting } from '../../src/shared/coroutine.ts';

/** The outcome of a waiting method, for tests that wait with await. */
export const outcome = <T>(work: Waiting<T>): Promise<T> =>
  new Promise((resolve, reject) =>
    run(work, (result, error) => (error ? reject(error as Error) : resolve(result as T))),
  );
