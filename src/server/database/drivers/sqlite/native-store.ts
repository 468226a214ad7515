import type { Resumer } from '../../../../shared/coroutine.ts';
import type { SqlResult } from '../../model/dialect.ts';
import type { Row } from '../../model/query.ts';
import { withoutForeignKeys } from './engine.ts';
import type { OpenStore } from './pool.ts';

/** The phone's own SQLite, as the session's device object reaches it. */
export interface SqlitePlugin {
  openDatabase(name: string, done: Resumer<string>): void;
  query(id: string, sql: string, parameters: readonly unknown[], done?: Resumer<PluginResult>): void;
  closeDatabase(id: string, done: Resumer<unknown>): void;
}

interface PluginResult {
  rows?: Row[];
  affectedRows?: number;
  insertId?: number;
}

const answer = <T>(ask: (done: Resumer<T>) => void): Promise<T> =>
  new Promise((resolve, reject) =>
    ask((result, error) => {
      if (error) reject(error instanceof Error ? error : new Error(String(error)));
      else resolve(result as T);
    }),
  );

/** Every statement is a message to the shell. Inside a transaction nobody waits for the answer to an insert. */
export const nativeStore =
  (plugin: SqlitePlugin): OpenStore =>
  async (name) => {
    const id = await answer<string>((done) => plugin.openDatabase(name, done));
    await answer((done) => plugin.query(id, withoutForeignKeys, [], done));
    return {
      async run(sql, parameters): Promise<SqlResult> {
        const result = await answer<PluginResult>((done) => plugin.query(id, sql, parameters, done));
        const isInsert = /^\s*insert\b/i.test(sql);
        return {
          rows: result?.rows ?? [],
          rowsAffected: result?.affectedRows,
          insertId: isInsert ? result?.insertId : undefined,
        };
      },
      // The shell takes every text that begins with "rollback" for the end of the transaction.
      post: (sql, parameters) =>
        plugin.query(id, sql.replace(/^\s*rollback(?=\s+to\b)/i, 'ROLLBACK'), parameters),
      close: () => answer((done) => plugin.closeDatabase(id, done)).then(() => {}),
    };
  };
