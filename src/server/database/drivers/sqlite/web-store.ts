import type { SqlResult } from '../../model/dialect.ts';
import type { OpenStore } from './pool.ts';

/** What the page asks of the worker that holds its databases. */
export type StoreRequest = { id: number; name: string } & (
  | { action: 'open' | 'close' }
  | { action: 'run'; sql: string; parameters: readonly unknown[] }
);
export type StoreAnswer = { id: number } & ({ result?: SqlResult } | { error: string });

/** Without the id that pairs it with its answer. */
type Question = StoreRequest extends infer R ? (R extends StoreRequest ? Omit<R, 'id'> : never) : never;

interface Asked {
  resolve: (result: SqlResult | undefined) => void;
  reject: (error: Error) => void;
}

/**
 * The databases that a page keeps in the browser, in the place of the SQL store that web views once had. They live in a
 * worker, since only there files can be written at once; it starts with the first database.
 */
export function webStore(startWorker: () => Worker): OpenStore {
  const asked = new Map<number, Asked>();
  let worker: Worker | undefined;
  let count = 0;

  const start = (): Worker => {
    const started = startWorker();
    started.addEventListener('message', ({ data }: MessageEvent<StoreAnswer>) => {
      const question = asked.get(data.id);
      asked.delete(data.id);
      if ('error' in data) question?.reject(new Error(data.error));
      else question?.resolve(data.result);
    });
    started.addEventListener('error', ({ message }) => {
      worker = undefined;
      started.terminate();
      for (const { reject } of asked.values()) reject(new Error(`The page's database has ended: ${message}`));
      asked.clear();
    });
    // Without this the browser may throw the databases away when space gets short.
    void navigator.storage?.persist?.();
    return started;
  };
  const ask = (question: Question): Promise<SqlResult | undefined> =>
    new Promise((resolve, reject) => {
      worker ??= start();
      const id = ++count;
      asked.set(id, { resolve, reject });
      worker.postMessage({ ...question, id });
    });

  return async (name) => {
    await ask({ action: 'open', name });
    return {
      run: async (sql, parameters) => (await ask({ action: 'run', name, sql, parameters }))!,
      close: () => ask({ action: 'close', name }).then(() => {}),
    };
  };
}
