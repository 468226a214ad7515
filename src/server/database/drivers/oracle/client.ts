import type { BindParameters, Client, Column, Connection, Fetched, Pool } from 'oracledb';
import { Queue } from '../../../../shared/queue.ts';
import type { SqlClient, SqlResult } from '../../model/dialect.ts';
import { clientLibrary, idleTime, patience, Pools, poolSize, sendable } from '../pools.ts';
import { dateFormat, dateText } from './dialect.ts';

const load = clientLibrary('Oracle', 'oracledb', async () => (await import('oracledb')).default);

/** Columns hold no zone: whatever the server's own settings, dates are in UTC. */
const settings = [
  `alter session set nls_date_format = '${dateFormat}'`,
  "alter session set time_zone = '+00:00'",
  `alter session set ddl_lock_timeout = ${patience / 1000}`,
];

async function prepare(connection: Connection, done: (error?: unknown) => void): Promise<void> {
  let failure: unknown;
  try {
    for (const sql of settings) await connection.execute(sql, {}, {});
  } catch (error) {
    failure = error;
  }
  done(failure);
}

const pools = new Pools<Pool>(
  async (options: object) =>
    (await load()).createPool({
      poolMin: 0,
      poolMax: poolSize,
      poolTimeout: idleTime / 1000,
      queueTimeout: patience,
      ...options,
      sessionCallback: (connection, _tag, done) => void prepare(connection, done),
    }),
  (pool) => pool.close(0),
);
export const endPools = (): Promise<void> => pools.end();

export async function connect(options: unknown): Promise<SqlClient> {
  return new OracleClient(await load(), await (await pools.of(options)).getConnection());
}

/** How columns come whose own form would be of no use. */
function fetched(client: Client, { dbType }: Column): Fetched | undefined {
  switch (dbType) {
    case client.DB_TYPE_DATE:
      // As a plain date the client would take it for the time where the process is.
      return {
        type: client.DB_TYPE_TIMESTAMP_LTZ,
        converter: (value: Date | null) => value && dateText(value),
      };
    case client.DB_TYPE_CLOB:
    case client.DB_TYPE_NCLOB:
      return { type: client.STRING };
    case client.DB_TYPE_BLOB:
      return { type: client.BUFFER };
  }
  return undefined;
}

class OracleClient implements SqlClient {
  readonly #client: Client;
  readonly #connection: Connection;
  readonly #queue = new Queue();
  /** The server has no word for the beginning of a transaction: it ends with each statement, or it doesn't. */
  #inTransaction = false;

  constructor(client: Client, connection: Connection) {
    this.#client = client;
    this.#connection = connection;
  }

  run(sql: string, parameters: readonly unknown[], readOnly: boolean): Promise<SqlResult> {
    return this.#queue.run(async () => {
      const { BIND_OUT, NUMBER, OUT_FORMAT_OBJECT } = this.#client;
      const binds: BindParameters = {};
      if (!readOnly && sql.endsWith('into :counter')) binds['counter'] = { dir: BIND_OUT, type: NUMBER };
      parameters.forEach((value, i) => (binds[`P${i + 1}`] = sendable(value)));
      const {
        rows = [],
        rowsAffected,
        outBinds,
      } = await this.#connection.execute(sql, binds, {
        outFormat: OUT_FORMAT_OBJECT,
        autoCommit: !this.#inTransaction,
        fetchTypeHandler: (column) => fetched(this.#client, column),
      });
      return { rows, rowsAffected, insertId: outBinds?.['counter']?.[0] };
    });
  }

  begin(): Promise<void> {
    return this.#queue.run(() => void (this.#inTransaction = true));
  }
  commit(): Promise<void> {
    return this.#end(() => this.#connection.commit());
  }
  rollback(): Promise<void> {
    return this.#end(() => this.#connection.rollback());
  }
  #end(how: () => Promise<void>): Promise<void> {
    return this.#queue.run(async () => {
      await how();
      this.#inTransaction = false;
    });
  }

  release(): Promise<void> {
    return this.#queue.run(() => this.#connection.close());
  }
  destroy(): Promise<void> {
    return this.#connection.close({ drop: true });
  }
}
