import { run, type Waiting } from '../../src/shared/coroutine.ts';

/** What a waiting method gives, or the error that ended it. */
export const outcome = <T>(work: Waiting<T>): Promise<unknown> =>
  new Promise((resolve) => {
    run(work, (result, error) => resolve(error ?? result));
  });
