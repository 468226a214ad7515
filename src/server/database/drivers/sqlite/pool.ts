import { after, type Timer } from '../../../../shared/timers.ts';
import type { DriverType } from '../../model/datatypes.ts';
import type { SqlClient, SqlResult } from '../../model/dialect.ts';

/** A database of one of the phone's stores, opened once more. All who open one share its connection. */
export interface StoreConnection {
  run(sql: string, parameters: readonly unknown[]): Promise<SqlResult>;
  /** Runs a write of which nobody needs the answer; when it fails, so does the next commit. */
  post?(sql: string, parameters: readonly unknown[]): void;
  close(): Promise<void>;
}

export type OpenStore = (name: string) => Promise<StoreConnection>;

/** Milliseconds that a connection stays open unused, and that a write waits for somebody else's transaction. */
const patience = 30_000;

/**
 * The connections to one database. A store has a single transaction for all of them, so while one client holds it the
 * others' writes wait. Their reads go on, and see what the transaction has written.
 */
export class SQLitePool {
  readonly name: string;
  readonly driver: DriverType;
  readonly connections: { connection: StoreConnection; closeTimer: Timer }[] = [];
  inTransaction: SqlClient | undefined;
  #waiting: (() => void)[] = [];

  constructor(name: string, driver: DriverType) {
    this.name = name;
    this.driver = driver;
  }

  async connect(open: OpenStore): Promise<SqlClient> {
    const idle = this.connections.shift();
    idle?.closeTimer.stop();
    return new SQLiteClient(this, idle?.connection ?? (await open(this.name)));
  }

  release(connection: StoreConnection): void {
    const closeTimer = after(patience, () => {
      this.connections.splice(this.connections.indexOf(entry), 1);
      connection.close().catch(() => {}); // it is gone either way
    });
    const entry = { connection, closeTimer };
    this.connections.push(entry);
  }

  /** Runs the job as soon as nobody else holds the transaction: at once, or after those who came before. */
  inTurn<T>(client: SqlClient, job: () => Promise<T>): Promise<T> {
    if (!this.inTransaction || this.inTransaction === client) return job();
    return new Promise((resolve, reject) => {
      const start = (): void => {
        timer.stop();
        this.inTurn(client, job).then(resolve, reject);
      };
      const timer = after(patience, () => {
        this.#waiting.splice(this.#waiting.indexOf(start), 1);
        reject(new Error('Deadlock timeout'));
      });
      this.#waiting.push(start);
    });
  }

  endTransaction(client: SqlClient): void {
    if (this.inTransaction !== client) return;
    this.inTransaction = undefined;
    for (const start of this.#waiting.splice(0)) start();
  }
}

/** Writes that may find no row to change. Whoever saves what somebody else has deleted has to know. */
const mayMeetNone = /^\s*(update|delete)\b/i;

class SQLiteClient implements SqlClient {
  readonly #pool: SQLitePool;
  readonly #connection: StoreConnection;

  constructor(pool: SQLitePool, connection: StoreConnection) {
    this.#pool = pool;
    this.#connection = connection;
  }

  run(sql: string, parameters: readonly unknown[], readOnly: boolean): Promise<SqlResult> {
    if (readOnly) return this.#connection.run(sql, parameters);
    return this.#pool.inTurn(this, async () => {
      if (this.#pool.inTransaction !== this || !this.#connection.post || mayMeetNone.test(sql)) {
        return this.#connection.run(sql, parameters);
      }
      this.#connection.post(sql, parameters);
      return { rows: [], rowsAffected: 1 };
    });
  }

  begin(): Promise<void> {
    return this.#pool.inTurn(this, async () => {
      this.#pool.inTransaction = this;
      try {
        await this.#connection.run('begin', []);
      } catch (error) {
        this.#pool.endTransaction(this);
        throw error;
      }
    });
  }
  async commit(): Promise<void> {
    if (this.#pool.inTransaction !== this) throw new Error('There is no transaction to commit');
    try {
      await this.#connection.run('commit', []);
    } catch (error) {
      // What could not be kept must not stay open for the next one.
      await this.#connection.run('rollback', []).catch(() => {});
      throw error;
    } finally {
      this.#pool.endTransaction(this);
    }
  }
  async rollback(): Promise<void> {
    if (this.#pool.inTransaction !== this) return; // it would end somebody else's
    try {
      await this.#connection.run('rollback', []);
    } finally {
      this.#pool.endTransaction(this);
    }
  }

  async release(): Promise<void> {
    this.#pool.release(this.#connection);
  }
  async destroy(): Promise<void> {
    this.#pool.endTransaction(this);
    await this.#connection.close();
  }
}
