import { currentFlow, inFlow, type Waiting } from '../../shared/coroutine.ts';

/** What is used of a database, whose folder stands above some that need this. */
interface Store {
  beginTransaction(): Waiting<boolean>;
  commitTransaction(): Waiting<void>;
  rollbackTransaction(): Waiting<void>;
}

/** Does all of the work or nothing of it: in a transaction of its own, or as a part of the caller's. */
export function* allOrNothing<T>(store: Store, work: () => Waiting<T>): Generator<unknown, T, any> {
  // In a flow of its own, so that what the caller does side by side stays outside the transaction.
  return yield* inFlow({ within: currentFlow() }, steps(store, work));
}

function* steps<T>(store: Store, work: () => Waiting<T>): Generator<unknown, T, any> {
  const isOwn = yield* store.beginTransaction();
  let result: T;
  try {
    result = yield* work();
  } catch (error) {
    try {
      if (isOwn) yield* store.rollbackTransaction();
    } catch {
      // The first error says what went wrong.
    }
    throw error;
  }
  if (isOwn) yield* store.commitTransaction();
  return result;
}
