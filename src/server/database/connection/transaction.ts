import { currentFlow, settled, wait, type Flow } from '../../../shared/coroutine.ts';
import { nextTurn } from '../../../shared/next-turn.ts';
import { after } from '../../../shared/timers.ts';
import { isWaiting } from '../../../shared/waiting-methods.ts';
import type { Database } from '../database.ts';
import type { SqlClient } from '../model/dialect.ts';
import { clean, open } from './connection.ts';
import { traceFailure, traceQuery } from './trace.ts';

/** Somebody whose work belongs to the transaction that is open in that connection. */
export interface TransactionFlow extends Flow {
  readonly client: SqlClient;
}

/** Whether the caller's work belongs to the open transaction. */
export function isInside({ transaction, transactionFlow }: Database): boolean {
  if (!transactionFlow) return true; // nobody can be told from who has begun it
  for (let flow = currentFlow(); flow; flow = flow.within) {
    if (flow === transactionFlow || (flow as Partial<TransactionFlow>).client === transaction) return true;
  }
  return false;
}

const patience = 30_000;

function endOfTransaction(db: Database): Generator<unknown, void, any> {
  return wait<void>((resume) => {
    let waiting = true;
    const goOn = (error?: unknown): void => {
      if (!waiting) return;
      waiting = false;
      timer.stop();
      nextTurn(() => resume(undefined, error)); // whoever has ended it finishes first
    };
    const timer = after(patience, () =>
      goOn(
        new Error(
          `Another change has kept ${db.name} for more than ${patience / 1000} seconds. If it is the caller's own, ` +
            'this was asked for in a plain callback, which nobody can tell belongs to it: use a waiting method',
        ),
      ),
    );
    db.endTransactionCallback.push(() => goOn());
  });
}

/** Whether a transaction is open, or begins, that is not the caller's. */
export const isHeld = (db: Database): boolean =>
  db.beginning.running || (db.transaction !== undefined && !isInside(db));

/** Lets a write wait for a transaction that is not its own: it would be undone with it, although it was answered. */
export function* outsideOthers(db: Database): Generator<unknown, void, any> {
  while (isHeld(db)) yield* db.beginning.running ? db.beginning.ended() : endOfTransaction(db);
}

/**
 * Begins a transaction; false when the caller is in one already, which it must not end. Somebody else's is waited for:
 * what is written behind its end would be in none.
 */
export function* begin(db: Database): Generator<unknown, boolean, any> {
  for (;;) {
    const record = db.log(`Begin transaction${db.transaction ? ' (already in transaction)' : ''}`);
    if (isHeld(db)) yield* outsideOthers(db);
    else if (db.transaction) {
      db.app?.dttobj?.addWarning('', 'begin called in transaction');
      return false;
    } else {
      yield* db.beginning.run(start(db, record));
      return true;
    }
  }
}

function* start(db: Database, record: ReturnType<Database['log']>): Generator<unknown, void, any> {
  db.handleAutoClose(1);
  db.passingFailure = undefined;
  let item;
  try {
    let client: SqlClient;
    try {
      client = yield* open(db);
    } finally {
      item = traceQuery(db, 'begin transaction', 'begin');
    }
    yield* settled(db._beginTransaction(client));
    if (db.connection !== client) throw new Error('The connection was closed while a transaction began');
    db.transaction = client;
    db.transactionFlow = currentFlow();
  } catch (error) {
    db.passingFailure = error; // there is nothing in it yet that the database could refuse
    db.handleAutoClose(-1);
    traceFailure(db, item, error);
    if (record) db.log(error, record);
    throw error;
  }
  if (record) db.log('OK', record);
}

/** Ends the open transaction. Without one nothing happens but a warning. */
export function* end(db: Database, action: 'commit' | 'rollback'): Generator<unknown, void, any> {
  const client = db.transaction;
  const name = action === 'commit' ? 'Commit' : 'Rollback';
  const record = db.log(`${name} transaction${client ? '' : ' (out of transaction)'}`);
  let failure: unknown;
  if (!client) db.app?.dttobj?.addWarning('', `${action} called out transaction`);
  else {
    const item = traceQuery(db, `${action} transaction`, action);
    if (db.connection !== client) {
      failure = new Error('The connection was closed inside the transaction, which was rolled back');
      db.passingFailure = failure;
    } else {
      try {
        yield* settled(action === 'commit' ? db._commitTransaction(client) : db._rollbackTransaction(client));
      } catch (error) {
        failure = error;
        const isAlive = yield* clean(db, client);
        if (!isAlive || db.dialect.isPassing(Object(error))) db.passingFailure ??= error;
      }
    }
    db.transaction = db.transactionFlow = undefined;
    db.handleAutoClose(-1);
    if (failure) traceFailure(db, item, failure);
  }
  if (record) db.log(failure ?? 'OK', record);
  const interested = db.endTransactionCallback;
  db.endTransactionCallback = [];
  const following = interested.map((tell) => tell(action === 'commit' && !failure));
  if (failure) throw failure;
  for (const work of following) if (isWaiting(work)) yield* work;
}
