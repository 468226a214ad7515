import initSqlite from '@sqlite.org/sqlite-wasm';
import { Engine } from './engine.ts';
import type { StoreAnswer, StoreRequest } from './web-store.ts';

/**
 * The worker that holds a page's databases, in files of the origin's private file system. It is a program of its own:
 * the build makes a module script of it and puts sqlite3.wasm beside that.
 */

/** Milliseconds to wait for a page that is just being left. */
const patience = 3000;

/** Only one page at a time can have the files open. */
const alone = (): Promise<void> =>
  new Promise((resolve, reject) => {
    const signal = AbortSignal.timeout(patience);
    navigator.locks
      .request('club-databases', { signal }, () => {
        resolve();
        return new Promise(() => {}); // until the worker ends
      })
      .catch(() => reject(new Error('Unable to open the database: another window of this app has it open')));
  });

async function start(): Promise<Engine> {
  await alone();
  // What the engine would try besides needs headers that a phone's page does not have.
  Object.assign(globalThis, {
    sqlite3ApiConfig: { disable: { vfs: { opfs: true, kvvfs: true } }, warn() {} },
  });
  const sqlite = await initSqlite();
  const files = await sqlite.installOpfsSAHPoolVfs({ directory: '/databases', initialCapacity: 8 });
  return new Engine(sqlite, (name) => new files.OpfsSAHPoolDb(`/${name}`));
}

let starting: Promise<Engine> | undefined;

/** After a failure the next one who asks tries again: the other window may be gone. */
function engineReady(): Promise<Engine> {
  starting ??= start().catch((error: unknown) => {
    starting = undefined;
    throw error;
  });
  return starting;
}

async function handle(request: StoreRequest): Promise<StoreAnswer> {
  const { id, name, action } = request;
  try {
    const engine = await engineReady();
    if (action === 'run') return { id, result: engine.run(name, request.sql, request.parameters) };
    engine[action](name);
    return { id };
  } catch (error) {
    return { id, error: error instanceof Error ? error.message : String(error) };
  }
}

globalThis.addEventListener('message', ({ data }: MessageEvent<StoreRequest>) => {
  void handle(data).then((answer) => globalThis.postMessage(answer));
});
