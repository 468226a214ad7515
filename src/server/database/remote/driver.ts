import { fromBase64, toBase64 } from '../../../shared/bytes.ts';
import { generateUID24 } from '../../../shared/ids.ts';
import type { ConnectorReply } from '../../../shared/wire/parent-message.ts';
import { answerCall, callConnector, endCalls } from '../../core/connector-calls.ts';
import { publish } from '../../core/namespace.ts';
import type { Database } from '../database.ts';
import type { SqlClient, SqlResult } from '../model/dialect.ts';
import type { Row } from '../model/query.ts';

/** What a connector gives back for a statement. */
interface RemoteResult {
  cols?: string[];
  /** A list of values a row, in the order of the columns. */
  rows?: unknown[][];
  rowsAffected?: number;
  insertId?: number | string;
  times?: NonNullable<SqlResult['times']>;
}

interface Command {
  cmd: 'open' | 'close' | 'execute' | 'begin' | 'commit' | 'rollback' | 'ping';
  sql?: string;
  pars?: unknown[];
  /** The statement gives a new key into an output parameter. */
  ct?: true;
}

/** The connections that are open, or about to be. */
const drivers = new Set<RemoteDriver>();

/**
 * A connection to a database behind a connector, which the parent process knows by name. The texts stay those of the
 * database's own driver.
 */
export class RemoteDriver implements SqlClient {
  /** A connector is far: the connection is kept for a while. */
  readonly idleTime = 10_000;
  readonly id = generateUID24();
  readonly parent: Database;
  /** The connector's name, and that of the database there. */
  readonly #place: readonly string[];
  /** The connector went away, and whatever was open there with it. */
  #isGone = false;

  constructor(parent: Database) {
    this.parent = parent;
    this.#place = parent.remoteConnector!.split('/');
    drivers.add(this);
  }

  async sendMessage(command: Command): Promise<unknown> {
    if (this.#isGone) throw new Error('Remote connector disconnected');
    const { app, schema, APIKey } = this.parent;
    const [conn = '', dm] = this.#place;
    const data = { ...command, cid: this.id, dm, ...(app ? {} : { dmid: schema.name }) };
    return callConnector({ conn, data, ...(APIKey === undefined ? {} : { key: APIKey }) });
  }

  async connect(): Promise<void> {
    try {
      await this.sendMessage({ cmd: 'open' });
    } catch (error) {
      this.release().catch(() => {}); // the first error says what went wrong
      throw error;
    }
  }
  async ping(): Promise<unknown> {
    try {
      return await this.sendMessage({ cmd: 'ping' });
    } finally {
      drivers.delete(this);
    }
  }

  async run(sql: string, parameters: readonly unknown[]): Promise<SqlResult> {
    const sent = performance.now();
    const answer = await this.sendMessage({
      cmd: 'execute',
      sql,
      pars: parameters.map(travelling),
      ...(sql.endsWith('into :counter') ? { ct: true } : {}),
    });
    const { cols = [], rows = [], rowsAffected, insertId, times } = (answer ?? {}) as RemoteResult;
    return {
      rows: rows.map((values) => rowOf(cols, values)),
      rowsAffected,
      insertId,
      // With rows, the datatypes can be guessed from them.
      ...(rows.length ? {} : { columns: cols.map((name) => ({ name })) }),
      ...(times ? { times: { ...times, net: Math.round(performance.now() - sent) } } : {}),
    };
  }
  async begin(): Promise<void> {
    await this.sendMessage({ cmd: 'begin' });
  }
  async commit(): Promise<void> {
    await this.sendMessage({ cmd: 'commit' });
  }
  async rollback(): Promise<void> {
    await this.sendMessage({ cmd: 'rollback' });
  }
  async release(): Promise<void> {
    drivers.delete(this);
    if (!this.#isGone) await this.sendMessage({ cmd: 'close' });
  }
  destroy(): Promise<void> {
    return this.release();
  }

  static handleResponse(reply: ConnectorReply): void {
    answerCall(reply);
  }
  /** Whoever waits fails at once, and the next statement opens anew. */
  static handleDisconnect(reply: ConnectorReply): void {
    endCalls(reply);
    for (const driver of drivers) {
      if (driver.#place[0] !== reply.data.name) continue;
      driver.#isGone = true;
      drivers.delete(driver);
      if (driver.parent.connection === driver) driver.parent.closeConnection(() => {});
    }
  }
}
publish('RemoteDriver', RemoteDriver);

/** Bytes as the channel's JSON can carry them. */
const travelling = (value: unknown): unknown =>
  value instanceof Uint8Array ? { type: 'buffer', data: toBase64(value) } : value;

function arrived(value: unknown): unknown {
  const { type, data } = (value ?? {}) as { type?: unknown; data?: unknown };
  return type === 'buffer' && typeof data === 'string' && data ? fromBase64(data) : value;
}

const rowOf = (names: readonly string[], values: readonly unknown[]): Row =>
  Object.fromEntries(names.map((name, i) => [name, arrived(values[i])]));
