import { bridges, type Commands, type HostedApp } from '../../shared/bridge/phone.ts';
import { failureText } from '../../shared/failure-text.ts';
import { isPlainName } from '../../shared/files/paths.ts';
import { Queues } from '../../shared/queue.ts';
import { phone, type SqlConnection, type SqlRows } from '../../web/phone/host.ts';
import { newId } from './id.ts';
import { log } from './log.ts';

/** The phone's databases. An iPhone takes one connection to each, so all who open one share it, and its transaction. */

interface Connection {
  id: string;
  name: string;
  database: SqlConnection;
  /** Who has opened it first. */
  app: HostedApp;
  count: number;
  /** Statements under way. */
  running: number;
  /** Statements that begin or end a transaction and wait for those, in their order. */
  waiting: object[];
  /** The first failure of a statement that nobody waits for. The transaction's end tells of it. */
  error?: string | undefined;
  /** What the open transaction's begin has given. */
  transaction?: SqlRows | undefined;
}
const connections = new Map<string, Connection>();

/** One opening, closing or deletion of a database at a time. */
const queues = new Queues();
const names = new Set<string>();

const pause = (): Promise<void> => new Promise((resolve) => setTimeout(resolve, 5));

function connectionOf(id: string): Connection {
  const connection = connections.get(id);
  if (!connection) throw new Error('database not open');
  return connection;
}

/** Does something and completes its entry in the log, also when it fails. */
async function logged<T>(complete: ReturnType<typeof log.begin>, work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    complete({ error: failureText(error) });
    throw error;
  }
}

function open(name: string, app: HostedApp): Promise<string> {
  if (!isPlainName(name)) throw new Error('SECURITY_ERR');
  names.add(name);
  return queues.run([name], async () => {
    const present = [...connections.values()].find((connection) => connection.name === name);
    const id = present?.id ?? newId();
    const complete = log.begin({ cmd: 'openDatabase', id, name });
    if (present) complete({ open: false, count: ++present.count });
    else {
      const database = await logged(complete, () => phone.sqlite.open(name));
      connections.set(id, { id, name, database, app, count: 1, running: 0, waiting: [] });
      complete();
    }
    return id;
  });
}

function close(id: string): Promise<string> {
  const complete = log.begin({ cmd: 'closeDatabase', id });
  return logged(complete, () =>
    queues.run([connectionOf(id).name], async () => {
      const connection = connectionOf(id);
      if (--connection.count) complete({ close: false, count: connection.count });
      else {
        await end(connection);
        complete();
      }
      return 'ok';
    }),
  );
}

/** The phone closes no database that is at work. */
async function end(connection: Connection): Promise<void> {
  connections.delete(connection.id);
  while (connection.running) await pause();
  await connection.database.close();
}

const edges = /^(begin|commit|rollback)/;

async function run(
  id: string,
  sql: string,
  params: readonly unknown[],
  isAwaited: boolean,
): Promise<SqlRows> {
  const connection = connectionOf(id);
  const [edge] = edges.exec(sql) ?? [];
  if (edge && (connection.running || connection.waiting.length)) await itsTurn(connection, sql);

  // What has failed unheard must not stay half done.
  const isUndone = edge === 'commit' && connection.error !== undefined;
  const statement = isUndone ? 'rollback' : sql;
  const complete = log.begin({ cmd: 'query', id, sql: statement, ...(params.length && { params }) });
  if (edge === 'begin' && connection.transaction) {
    complete({ error: "Skipping 'begin' while in transaction" });
    return connection.transaction;
  }
  if (edge && edge !== 'begin' && !connection.transaction) {
    complete({ error: "Skipping 'commit/rollback' while not in transaction" });
    return { rows: [], affectedRows: 0 };
  }

  connection.running++;
  let result: SqlRows;
  try {
    result = await connection.database.query(statement, params);
  } catch (error) {
    const text = failureText(error);
    complete(isAwaited ? { error: text } : { error: text, cached: true });
    // There was nothing to undo any more: a full disk, for one, ends a transaction by itself.
    if (statement.startsWith('rollback')) connection.transaction = undefined;
    if (!isAwaited) connection.error ??= text;
    throw isUndone ? takeError(connection) : error;
  } finally {
    connection.running--;
  }
  complete({ rows: result.rows?.length || (result.affectedRows ?? null) });
  if (!edge) return result;
  connection.transaction = edge === 'begin' ? result : undefined;
  // Before a begin, it came from outside the transaction.
  const error = takeError(connection);
  if (isUndone) throw error;
  return result;
}

function takeError(connection: Connection): Error {
  const { error } = connection;
  connection.error = undefined;
  return new Error(error);
}

/** Waits until no statement is under way, so that a late failure still belongs to its transaction. */
async function itsTurn(connection: Connection, sql: string): Promise<void> {
  const { id, waiting } = connection;
  const ticket = {};
  waiting.push(ticket);
  do {
    const complete = log.begin({ cmd: 'query', id, sql });
    complete({ error: 'waiting 5ms for other queries', count: connection.running });
    await pause();
    connectionOf(id);
  } while (connection.running || waiting[0] !== ticket);
  waiting.shift();
}

const commands = {
  openDatabase: async ({ name }: { name: string }, { app }) => open(name, app),
  closeDatabase: ({ id }: { id: string }) => close(id),
  async deleteDatabase({ name }: { name: string }) {
    if (!isPlainName(name)) throw new Error('SECURITY_ERR');
    const complete = log.begin({ cmd: 'deleteDatabase', name });
    await logged(complete, () => queues.run([name], () => phone.sqlite.remove(name)));
    complete();
    return 'ok';
  },
  query({ id, sql = '', params = [] }: { id: string; sql?: string; params?: unknown[] }, { cbId }) {
    const result = run(id, sql, params ?? [], Boolean(cbId));
    if (cbId) return result;
    result.catch(() => {}); // the commit tells of it
    return undefined;
  },
  logStart: log.start,
  logStop: log.stop,
  logClear: log.clear,
  logGet: async () => log.get(),
} satisfies Commands<'sqlite'>;

bridges['Sqlite'] = {
  commands,
  stopApp(app) {
    for (const name of names) {
      const work = queues.run([name], async () => {
        const own = [...connections.values()].find((one) => one.name === name && one.app === app);
        if (own) await end(own);
      });
      work.catch((error) => console.warn(`${name} was not closed:`, error));
    }
  },
};
