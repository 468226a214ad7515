import type { ConnectionPool, Result, Transaction } from 'mssql';
import { Queue } from '../../../../shared/queue.ts';
import type { Row } from '../../model/query.ts';
import type { SqlClient, SqlResult } from '../../model/dialect.ts';
import { clientLibrary, idleTime, lostConnection, patience, Pools, poolSize, sendable } from '../pools.ts';

const load = clientLibrary('SQLServer', 'mssql', async () => (await import('mssql')).default);

/** What this driver relies on comes first; whoever sets the database up may say otherwise. */
const withDefaults = ({ options, pool, ...others }: Options): object => ({
  validateConnection: 'socket',
  requestTimeout: 10 * patience, // the server itself would wait for ever for a lock
  ...others,
  // A day is midnight where the process is; and the client would write ids in capitals.
  options: { useUTC: false, lowerCaseGuids: true, ...options },
  pool: { max: poolSize, idleTimeoutMillis: idleTime, acquireTimeoutMillis: patience, ...pool },
});
interface Options {
  options?: object;
  pool?: object;
}

/** Opens a pool that the caller closes. */
export async function openPool(options: Options | string, more: object = {}): Promise<ConnectionPool> {
  const { ConnectionPool: Pool } = await load();
  const given = typeof options === 'string' ? (Pool.parseConnectionString(options) as Options) : options;
  const pool = new Pool(withDefaults({ ...given, ...more }));
  pool.on('error', lostConnection('SQLServer'));
  await pool.connect();
  return pool;
}

const pools = new Pools<ConnectionPool>(
  (options: Options | string) => openPool(options),
  (pool) => pool.close(),
);
export const endPools = (): Promise<void> => pools.end();

export async function connect(options: unknown): Promise<SqlClient> {
  return new SqlServerClient(await pools.of(options));
}

/** The pool lends a connection for each statement, and one for a whole transaction. */
class SqlServerClient implements SqlClient {
  readonly #pool: ConnectionPool;
  /** In a transaction, the client refuses a statement while another one runs. */
  readonly #queue = new Queue();
  #transaction: Transaction | undefined;
  /** The server has ended the transaction by itself. */
  #isUndone = false;

  constructor(pool: ConnectionPool) {
    this.#pool = pool;
  }

  run(sql: string, parameters: readonly unknown[], readOnly: boolean): Promise<SqlResult> {
    return this.#queue.run(async () => {
      const request = (this.#transaction ?? this.#pool).request();
      parameters.forEach((value, i) => request.input(`P${i + 1}`, sendable(value)));
      return resultOf(await request.query(readOnly ? sql : sql + questionsBehind(sql)));
    });
  }

  begin(): Promise<void> {
    return this.#queue.run(async () => {
      const transaction = this.#pool.transaction();
      this.#isUndone = false;
      transaction.on('rollback', (isUndone) => (this.#isUndone = isUndone));
      await transaction.begin();
      this.#transaction = transaction;
    });
  }
  commit(): Promise<void> {
    return this.#queue.run(() => this.#end('commit'));
  }
  rollback(): Promise<void> {
    return this.#queue.run(() => (this.#isUndone ? this.#forget() : this.#end('rollback')));
  }
  async #end(how: 'commit' | 'rollback'): Promise<void> {
    const transaction = this.#transaction;
    this.#forget();
    await transaction?.[how](); // when that fails, the client closes the connection
  }
  #forget(): void {
    this.#transaction = undefined;
    this.#isUndone = false;
  }

  async release(): Promise<void> {}
  async destroy(): Promise<void> {}
}

/** Asks behind a write how many rows it changed, and for the new key of an inserted one. */
function questionsBehind(sql: string): string {
  const [, kind] = /^\s*(insert|update|delete)\b/i.exec(sql) ?? [];
  if (!kind) return '';
  const counter = kind.toLowerCase() === 'insert' ? '; select scope_identity() as Counter' : '';
  return `; select @@rowcount as RowsAffected${counter}`;
}

function resultOf({ recordsets, rowsAffected }: Result): SqlResult {
  /** The last answer that has the column: a trigger may have given others before. */
  const answer = (name: string): unknown => recordsets.findLast(([row]) => row && name in row)?.[0]![name];
  const insertId = Number(answer('Counter') ?? 0);
  return {
    rows: (recordsets[0] ?? []) as Row[],
    rowsAffected: (answer('RowsAffected') as number | undefined) ?? rowsAffected.at(-1),
    insertId: insertId || undefined,
  };
}
