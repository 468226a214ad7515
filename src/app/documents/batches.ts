import {
  currentFlow,
  inFlow,
  run,
  wait,
  type Flow,
  type Resumer,
  type Waiting,
} from '../../shared/coroutine.ts';
import { nextTurn } from '../../shared/next-turn.ts';
import type { Session } from '../../server/core/session/session.ts';

/** A list's documents finish loading side by side; what each of them needs for itself is loaded for all at once. */

interface Batch<V> {
  /** On whose behalf it is loaded: inside a save, it has to see what that has written. */
  readonly flow: Flow | undefined;
  readonly keys: Set<string>;
  readonly waiting: Resumer<ReadonlyMap<string, V>>[];
}

/** Makes a method that gives the value of one key, out of a function that loads those of many. */
export function inBatches<V>(load: (app: Session, keys: string[]) => Waiting<ReadonlyMap<string, V>>) {
  const batches = new WeakMap<Session, Batch<V>>();
  const start = (app: Session, flow: Flow | undefined): Batch<V> => {
    const batch: Batch<V> = { flow, keys: new Set(), waiting: [] };
    batches.set(app, batch);
    nextTurn(() => {
      if (batches.get(app) === batch) batches.delete(app);
      run(inFlow(flow ?? {}, load(app, [...batch.keys])), (...outcome) => {
        for (const resume of batch.waiting) resume(...outcome);
      });
    });
    return batch;
  };
  return function* (app: Session, key: string): Waiting<V | undefined> {
    const flow = currentFlow();
    const open = batches.get(app);
    const batch = open?.flow === flow && open ? open : start(app, flow);
    batch.keys.add(key);
    return (yield* wait<ReadonlyMap<string, V>>((resume) => void batch.waiting.push(resume))).get(key);
  };
}
