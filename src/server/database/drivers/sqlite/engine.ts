import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { SqlResult } from '../../model/dialect.ts';
import type { Row } from '../../model/query.ts';

type Values = NonNullable<Parameters<Database['exec']>[0] & object>['bind'];

/** SQLite in WebAssembly: the databases that are open, each once however often it is asked for. */
export class Engine {
  readonly #sqlite: Sqlite3Static;
  readonly #create: (name: string) => Database;
  readonly #open = new Map<string, { database: Database; count: number }>();

  constructor(sqlite: Sqlite3Static, create: (name: string) => Database) {
    this.#sqlite = sqlite;
    this.#create = create;
  }

  open(name: string): void {
    const present = this.#open.get(name);
    if (present) present.count++;
    else this.#open.set(name, { database: this.#create(name), count: 1 });
  }

  close(name: string): void {
    const present = this.#open.get(name);
    if (!present || --present.count) return;
    this.#open.delete(name);
    present.database.close();
  }

  run(name: string, sql: string, parameters: readonly unknown[]): SqlResult {
    const database = this.#open.get(name)?.database;
    if (!database) throw new Error(`Database ${name} is not open`);
    const { capi } = this.#sqlite;
    // A full disk and its like end a transaction by themselves.
    if (sql === 'rollback' && capi.sqlite3_get_autocommit(database)) return { rows: [], rowsAffected: 0 };
    const rows = database.exec({
      sql,
      bind: parameters.length ? (parameters as Values) : undefined,
      rowMode: 'object',
      returnValue: 'resultRows',
    }) as Row[];
    return {
      rows,
      rowsAffected: Number(database.changes()),
      insertId: /^\s*insert\b/i.test(sql) ? Number(capi.sqlite3_last_insert_rowid(database)) : undefined,
    };
  }
}
