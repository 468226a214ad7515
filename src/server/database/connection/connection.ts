import { settled, type Waiting } from '../../../shared/coroutine.ts';
import { log } from '../../core/process/log.ts';
import type { Database } from '../database.ts';
import type { SqlClient } from '../model/dialect.ts';

/** Gives the open connection, or opens one; those who ask meanwhile share it. */
export function* open(db: Database): Generator<unknown, SqlClient, any> {
  for (;;) {
    if (db.transaction && db.transaction !== db.connection) {
      throw new Error('The connection was closed inside a transaction, which was rolled back');
    }
    if (db.connection) return db.connection;
    const { running } = db.opening;
    const record = db.log(`Open connection${running ? ' (already connecting)' : ''}`);
    if (!running) return yield* db.opening.run(connect(db, record));
    yield* db.opening.ended();
  }
}

function* connect(db: Database, record: ReturnType<Database['log']>): Generator<unknown, SqlClient, any> {
  try {
    db.connection = yield* settled(db.connect());
  } catch (error) {
    if (record) db.log(error, record);
    throw error;
  }
  if (record) db.log('OK', record);
  return db.connection;
}

/** Works on a connection beside the object's own one, and so outside its transaction. */
export function* apart<T>(db: Database, work: (client: SqlClient) => Waiting<T>): Generator<unknown, T, any> {
  const client = yield* settled(db.connect());
  try {
    return yield* work(client);
  } finally {
    yield* settled(client.release());
  }
}

/**
 * Gives the connection back. It leaves the object first, so that a statement that starts meanwhile opens another. What
 * is left open in it is rolled back: whoever gets it next would work inside that transaction.
 */
export function* close(db: Database): Generator<unknown, void, any> {
  const client = db.connection;
  const record = db.log(`Release connection${client ? '' : ' (already released)'}`);
  db.connection = undefined;
  try {
    if (client) {
      const inTransaction = db.beginning.running || db.transaction === client;
      if (db.beginning.running) yield* db.beginning.ended();
      yield* settled(release(db, client, inTransaction));
    }
  } catch (error) {
    if (record) db.log(error, record);
    throw error;
  }
  if (record) db.log('OK', record);
}

/** Closes where nobody depends on the connection's end: a failure goes to the log. */
export function* closeQuietly(db: Database): Generator<unknown, void, any> {
  try {
    yield* close(db);
  } catch (error) {
    log('WARN', `Connection not released: ${String(error)}`, 'Database.closeConnection', {
      name: db.schema.name,
    });
  }
}

async function release(db: Database, client: SqlClient, inTransaction: boolean): Promise<void> {
  if (inTransaction && !(await rolledBack(db, client))) return client.destroy();
  return db._closeConnection(client);
}

async function rolledBack(db: Database, client: SqlClient): Promise<boolean> {
  try {
    await db._rollbackTransaction(client);
    return true;
  } catch {
    return false; // nobody knows what is open in it
  }
}

/** After a commit or rollback that failed: some databases leave the transaction open. False when the connection is lost. */
export function* clean(db: Database, client: SqlClient): Generator<unknown, boolean, any> {
  if (yield* settled(rolledBack(db, client))) return true;
  if (db.connection === client) db.connection = undefined;
  yield* settled(client.destroy());
  return false;
}
