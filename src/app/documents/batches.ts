import { run, wait, type Resumer, type Waiting } from '../../shared/coroutine.ts';
import { nextTurn } from '../../shared/next-turn.ts';
import type { Session } from '../../server/core/session/session.ts';

/** A list's documents finish loading side by side; what each of them needs for itself is loaded for all at once. */

interface Batch<V> {
  readonly keys: Set<string>;
  readonly waiting: Resumer<ReadonlyMap<string, V>>[];
}

/** Makes a method that gives the value of one key, out of a function that loads those of many. */
export function inBatches<V>(load: (app: Session, keys: string[]) => Waiting<ReadonlyMap<string, V>>) {
  const batches = new WeakMap<Session, Batch<V>>();
  const start = (app: Session): Batch<V> => {
    const batch: Batch<V> = { keys: new Set(), waiting: [] };
    batches.set(app, batch);
    nextTurn(() => {
      batches.delete(app);
      run(load(app, [...batch.keys]), (...outcome) => {
        for (const resume of batch.waiting) resume(...outcome);
      });
    });
    return batch;
  };
  return function* (app: Session, key: string): Waiting<V | undefined> {
    const batch = batches.get(app) ?? start(app);
    batch.keys.add(key);
    return (yield* wait<ReadonlyMap<string, V>>((resume) => void batch.waiting.push(resume))).get(key);
  };
}
