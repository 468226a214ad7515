import { callersOf, inApp } from '../../../shared/callers.ts';
import { placesOfFlow } from '../../../shared/coroutine.ts';
import { nextTurn } from '../../../shared/next-turn.ts';
import { currentTrigger, setOff } from '../../../shared/trigger.ts';
import { isOffline } from '../../core/host.ts';
import { log } from '../../core/process/log.ts';
import type { Database } from '../database.ts';

/** What the drivers of the app process have in common: clients that load when they are needed, and their pools. */

/** Milliseconds to wait for a free connection, or for a lock that another transaction holds. */
export const patience = 30_000;

/** Milliseconds after which a connection that nobody uses is closed. */
export const idleTime = 30_000;

/** Connections of one pool. */
export const poolSize = 20;

export function refuseInPage(product: string): void {
  if (isOffline()) throw new Error(`${product} is supported only in the server process`);
}

/** Writes a statement that fails into the log, too, with all who wait for it: they hear of the error first. */
export async function logFailure<T>(db: Database, driver: string, sql: string, work: Promise<T>): Promise<T> {
  const trigger = currentTrigger();
  const data = { sid: db.app?.id, ...trigger?.about, sql, database: db.schema.name };
  const places = placesOfFlow();
  try {
    return await work;
  } catch (error) {
    const tell = (): void => {
      const text = `Error while executing query: ${String(error)}`;
      log('WARN', text, `${driver}.executeSQL`, { ...data, callers: inApp(callersOf(error, places)) });
    };
    setOff(trigger, () => nextTurn(tell)); // they may have to let others come first
    throw error;
  }
}

/** The clients take only Node's own kind of bytes for bytes, and refuse what is undefined. */
export const sendable = (value: unknown): unknown =>
  value instanceof Uint8Array
    ? Buffer.from(value.buffer, value.byteOffset, value.byteLength)
    : (value ?? null);

/** Loads an outside client at the first call. One that is missing is looked for again at the next. */
export function clientLibrary<T>(product: string, module: string, load: () => Promise<T>): () => Promise<T> {
  let library: Promise<T> | undefined;
  return async () => {
    library ??= load();
    try {
      return await library;
    } catch (cause) {
      library = undefined;
      throw new Error(`${product} driver not found.\nInstall the module "${module}" and try again.`, {
        cause,
      });
    }
  };
}

/** Without a listener for it, the loss of a connection would end the process. */
export const lostConnection =
  (driver: string) =>
  (error: Error): void =>
    log('WARN', `Database connection lost: ${error.message}`, `${driver}.connection`);

/** The pools of the process: databases with the same options share one. */
export class Pools<Pool> {
  readonly #pools = new Map<string, Promise<Pool>>();
  readonly #open: (options: any) => Pool | Promise<Pool>;
  readonly #close: (pool: Pool) => Promise<unknown>;

  constructor(open: (options: any) => Pool | Promise<Pool>, close: (pool: Pool) => Promise<unknown>) {
    this.#open = open;
    this.#close = close;
  }

  /** One that could not be made is made anew by the next who asks. */
  async of(options: unknown): Promise<Pool> {
    const key = JSON.stringify(options) ?? '';
    let pool = this.#pools.get(key);
    if (!pool) {
      pool = Promise.resolve(this.#open(options));
      this.#pools.set(key, pool);
    }
    try {
      return await pool;
    } catch (error) {
      if (this.#pools.get(key) === pool) this.#pools.delete(key);
      throw error;
    }
  }

  /** Closes all connections that nobody holds, and the others as they are given back. */
  async end(): Promise<void> {
    const pools = [...this.#pools.values()];
    this.#pools.clear();
    await Promise.all(pools.map(async (pool) => this.#close(await pool)));
  }
}
