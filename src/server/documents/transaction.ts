import { currentFlow, inFlow, type Waiting } from '../../shared/coroutine.ts';
import { Single } from '../database/connection/single.ts';
import { isInside, type TransactionFlow } from '../database/connection/transaction.ts';
import type { Database } from '../database/database.ts';
import type { SqlClient } from '../database/model/dialect.ts';

/**
 * Work that is stored whole or not at all. A session has one connection to a database, and several saves may want it at
 * once: what a hook of a save saves joins that save's transaction behind a savepoint, what comes from elsewhere waits for
 * the end of it.
 */

/** What follows of some work. */
export interface Outcome {
  /** It is written. Unless that is final, what it is a part of may still be undone. */
  done(final: boolean): void;
  /** It is safely stored. */
  stored(): void;
  /** Nothing of it is left, be it after `done` or instead. */
  undone(): void;
}

/** A transaction, or the part behind a savepoint. What happens in it happens one after the other, since parts nest. */
export interface Level extends TransactionFlow {
  /** It is behind a savepoint. */
  readonly isPart: boolean;
  readonly turn: Single;
  /** What was written in it. */
  readonly parts: Outcome[];
}

type Work = (level: Level) => Waiting<boolean>;

const newLevel = (client: SqlClient, isPart = false): Level => ({
  within: currentFlow(),
  client,
  isPart,
  turn: new Single(),
  parts: [],
});

function end({ parts }: Level, committed: boolean): void {
  if (committed) for (const part of parts) part.stored();
  else for (const part of parts.toReversed()) part.undone();
}

/** Transactions that the app has begun itself. */
const begun = new WeakMap<SqlClient, Level>();

/** The level in which the caller works; nothing when it is in no transaction, or when that is somebody else's. */
function levelIn(store: Database): Level | undefined {
  const { transaction } = store;
  if (!transaction) return undefined;
  for (let flow = currentFlow(); flow; flow = flow.within) {
    if ((flow as Partial<Level>).client === transaction) return flow as Level;
  }
  if (!isInside(store)) return undefined;
  const known = begun.get(transaction);
  if (known) return known;
  const level = newLevel(transaction);
  begun.set(transaction, level);
  store.endTransactionCallback.unshift((committed) => {
    begun.delete(transaction); // the connection will have other transactions
    end(level, committed);
  });
  return level;
}

export function* whole(store: Database, work: Work, outcome: Outcome): Generator<unknown, boolean, any> {
  for (;;) {
    const level = levelIn(store);
    if (level) return yield* inTurn(level, () => behindSavepoint(store, level, work, outcome));
    if (yield* inFlow({ within: currentFlow() }, begin(store))) {
      return yield* inTransaction(store, work, outcome);
    }
  }
}

/** In a flow of its own, so that what the caller does side by side stays outside the transaction. */
function* begin(store: Database): Generator<unknown, boolean, any> {
  return yield* store.beginTransaction();
}

/** Runs work that must not mix with that of others on the level. */
export function* inTurn<T>({ turn }: Level, work: () => Waiting<T>): Generator<unknown, T, any> {
  while (turn.running) yield* turn.ended();
  return yield* turn.run(work());
}

/** Runs the work, and what it has started without waiting for it, to the end. */
function* complete(level: Level, work: Work): Generator<unknown, { good: boolean; failure?: unknown }, any> {
  try {
    return { good: yield* inFlow(level, work(level)) };
  } catch (failure) {
    return { good: false, failure };
  } finally {
    while (level.turn.running) yield* level.turn.ended();
  }
}

function* inTransaction(store: Database, work: Work, outcome: Outcome): Generator<unknown, boolean, any> {
  const level = newLevel(store.transaction!);
  store.endTransactionCallback.unshift((committed) => {
    if (committed) outcome.done(true);
    level.parts.push(outcome);
    end(level, committed);
  });
  const { good, failure } = yield* complete(level, work);
  try {
    yield* good ? store.commitTransaction() : store.rollbackTransaction();
  } catch (error) {
    throw failure ?? error;
  }
  if (failure) throw failure;
  return good;
}

let savepoints = 0;

/** In some databases one failed statement spoils the whole transaction; a savepoint keeps what was before. */
function* behindSavepoint(
  store: Database,
  outer: Level,
  work: Work,
  outcome: Outcome,
): Generator<unknown, boolean, any> {
  const savepoint = `save_${++savepoints}`;
  const { set, release, undo } = store.dialect.savepoints;
  yield* store.runSQL(set(savepoint), false);
  const registered = store.endTransactionCallback.length;
  const level = newLevel(outer.client, true);
  let { good, failure } = yield* complete(level, work);
  level.parts.push(outcome);
  try {
    if (good && release) yield* store.runSQL(release(savepoint), false);
  } catch (error) {
    [good, failure] = [false, error]; // a hook has gone on after a statement that failed
  }
  if (good) {
    outcome.done(false);
    outer.parts.push(...level.parts);
    return true;
  }
  for (const tell of store.endTransactionCallback.splice(registered)) tell(false);
  end(level, false);
  yield* store.runSQL(undo(savepoint), false);
  if (release) yield* store.runSQL(release(savepoint), false);
  if (failure) throw failure;
  return false;
}

/**
 * Runs the work when the caller's transaction is committed, at once outside one, and never after a rollback. What the work
 * gives to wait for, the commit waits for; outside a transaction the caller gets it.
 */
export function afterCommit(
  store: Database | undefined,
  work: () => Waiting<void> | void,
): Waiting<void> | void {
  if (!store || !levelIn(store)) return work();
  store.endTransactionCallback.push((committed) => (committed ? work() : undefined));
}
