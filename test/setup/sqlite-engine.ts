import initSqlite from '@sqlite.org/sqlite-wasm';
import { Engine } from '../../src/server/database/drivers/sqlite/engine.ts';
import { SQLite } from '../../src/server/database/drivers/sqlite/sqlite.ts';

export async function startEngine(): Promise<Engine> {
  Object.assign(globalThis, { sqlite3ApiConfig: { warn() {} } });
  const sqlite = await initSqlite();
  // Some phones enforce foreign keys unless they are told not to.
  return new Engine(sqlite, () => new sqlite.oo1.DB(':memory:').exec('pragma foreign_keys = on'));
}

/** Gives the process a phone's databases: the same engine as in a page, in memory, and empty at first. */
export async function keepDatabasesInMemory(): Promise<void> {
  const engine = await startEngine();
  SQLite.pools.clear();
  SQLite.openInPage = async (name) => {
    engine.open(name);
    return { run: async (sql, parameters) => engine.run(name, sql, parameters), close: async () => {} };
  };
}
