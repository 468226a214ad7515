import type { Connection, Field, Pool } from 'mysql2/promise';
import { Queue } from '../../../../shared/queue.ts';
import { after } from '../../../../shared/timers.ts';
import type { DataType } from '../../model/datatypes.ts';
import type { ResultColumn, SqlClient, SqlResult } from '../../model/dialect.ts';
import { clientLibrary, idleTime, lostConnection, patience, Pools, poolSize, sendable } from '../pools.ts';
import { cutting, undoing } from './dialect.ts';

const load = clientLibrary('MySQL', 'mysql2', () => import('mysql2/promise'));

/**
 * How every connection works, whatever the server's own settings: in UTC, as its columns hold no zone; with texts that are
 * too long refused instead of cut; and with changes that others have committed visible inside a transaction.
 */
const settings = [
  `set time_zone = '+00:00', sql_mode = 'STRICT_ALL_TABLES,NO_ENGINE_SUBSTITUTION',
    innodb_lock_wait_timeout = ${patience / 1000}, lock_wait_timeout = ${patience / 1000}`,
  'set session transaction isolation level read committed',
];

const pools = new Pools<Pool>(
  async (options: object | string) => {
    const pool = (await load()).createPool({
      timezone: 'Z',
      charset: 'utf8mb4',
      dateStrings: ['DATE'],
      jsonStrings: true,
      supportBigNumbers: true,
      connectionLimit: poolSize,
      maxIdle: poolSize - 1, // connections end for being idle only when not all of them may be
      idleTimeout: idleTime,
      maxPreparedStatements: 100, // the server counts those of all connections together
      ...(typeof options === 'string' ? { uri: options } : options),
    });
    const lost = lostConnection('MySQL');
    pool.on('connection', (connection) => {
      connection.on('error', lost);
      for (const sql of settings) {
        connection.query(sql, (error) => {
          if (!error) return;
          lost(error);
          connection.destroy();
        });
      }
    });
    return pool;
  },
  (pool) => pool.end(),
);
export const endPools = (): Promise<void> => pools.end();

/** Takes a connection from the pool with those options. */
export async function connect(options: unknown): Promise<SqlClient> {
  return new MySqlClient(await connectionFrom(await pools.of(options)));
}

/** The client itself would wait for ever while others hold all connections. */
function connectionFrom(pool: Pool): Promise<Connection> {
  return new Promise((resolve, reject) => {
    let isLate = false;
    const timer = after(patience, () => {
      isLate = true;
      reject(new Error(`No connection to the database was free for ${patience / 1000} seconds`));
    });
    pool.getConnection().then(
      (connection) => {
        timer.stop();
        if (isLate) connection.release();
        else resolve(connection);
      },
      (error: unknown) => {
        timer.stop();
        reject(error as Error);
      },
    );
  });
}

class MySqlClient implements SqlClient {
  readonly #connection: Connection;
  readonly #queue = new Queue();
  #transaction: 'none' | 'open' | 'undone' = 'none';
  #isCut = false;

  constructor(connection: Connection) {
    this.#connection = connection;
  }

  run(sql: string, parameters: readonly unknown[]): Promise<SqlResult> {
    return this.#queue.run(async () => {
      // Behind an undone transaction, each statement would be kept by itself.
      if (this.#transaction === 'undone') throw new Error(undone);
      try {
        // The client would write values into the text by itself, also where a literal holds a "?".
        const [rows, fields] = parameters.length
          ? await this.#connection.execute(sql, parameters.map(sendable))
          : await this.#connection.query(sql);
        return new MySqlResult(rows, fields);
      } catch (error) {
        const { errno } = error as { errno?: number };
        if (this.#transaction === 'open' && undoing.includes(errno)) this.#transaction = 'undone';
        this.#isCut ||= cutting.includes(errno);
        throw error;
      }
    });
  }

  begin(): Promise<void> {
    return this.#queue.run(async () => {
      await this.#connection.query('start transaction');
      this.#transaction = 'open';
    });
  }
  commit(): Promise<void> {
    return this.#queue.run(async () => {
      const isUndone = this.#transaction === 'undone';
      await this.#end(isUndone ? 'rollback' : 'commit');
      if (isUndone) throw new Error(undone);
    });
  }
  rollback(): Promise<void> {
    return this.#queue.run(() => this.#end('rollback'));
  }
  async #end(how: 'commit' | 'rollback'): Promise<void> {
    await this.#connection.query(how);
    this.#transaction = 'none';
  }

  release(): Promise<void> {
    return this.#queue.run(() => (this.#isCut ? this.#connection.destroy() : this.#connection.release()));
  }
  async destroy(): Promise<void> {
    this.#connection.destroy();
  }
}

const undone = 'The transaction was rolled back, since it and another one held each other up';

/** The datatypes of result columns by MySQL's numbers; columns of other types have none. */
const datatypes = new Map<number, DataType>([
  [1, 'i'],
  [2, 'i'],
  [3, 'i'],
  [8, 'i'],
  [9, 'i'],
  [4, 'f'],
  [5, 'f'],
  [246, 'd'],
  [253, 'vc'],
  [254, 'c'],
  [252, 'cl'],
  [10, 'da'],
  [11, 'ti'],
  [7, 'dt'],
  [12, 'dt'],
]);

/** The character set of columns that hold no characters. */
const binary = 63;

class MySqlResult implements SqlResult {
  readonly rows: SqlResult['rows'];
  readonly rowsAffected: number | undefined;
  readonly insertId: number | undefined;
  declare times?: NonNullable<SqlResult['times']>;
  readonly #fields: readonly Field[];

  constructor(answer: unknown, fields: readonly Field[] | undefined) {
    this.#fields = fields ?? [];
    this.rows = Array.isArray(answer) ? (answer as SqlResult['rows']) : [];
    if (Array.isArray(answer)) return;
    const { affectedRows, insertId } = answer as { affectedRows: number; insertId: number };
    this.rowsAffected = affectedRows;
    this.insertId = insertId || undefined;
  }

  get columns(): ResultColumn[] {
    return this.#fields.map(({ name, columnType, characterSet }) => {
      const datatype = columnType === 252 && characterSet === binary ? 'bl' : datatypes.get(columnType);
      return datatype ? { name, datatype } : { name };
    });
  }
}
