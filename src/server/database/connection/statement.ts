import { settled } from '../../../shared/coroutine.ts';
import type { Database } from '../database.ts';
import type { SqlClient, SqlResult } from '../model/dialect.ts';
import { apart, open } from './connection.ts';
import { rowsText, traceFailure, traceQuery, traceResult } from './trace.ts';
import { isHeld, outsideOthers } from './transaction.ts';

/** As many rows of a result go into the debug trace. */
const tracedRows = 10;

/**
 * Runs one statement and gives its own answer. A read doesn't wait for somebody else's transaction. Where a statement that fails
 * takes the transaction with it, the read gets a connection of its own; elsewhere one that fails is tried again behind the end.
 */
export function* runStatement(
  db: Database,
  sql: string,
  readOnly: boolean,
  parameters: readonly unknown[],
): Generator<unknown, SqlResult, any> {
  if (readOnly && isHeld(db)) {
    if (db.dialect.failureEndsTransaction)
      return yield* apart(db, (client) => runOnce(db, sql, readOnly, parameters, client));
    try {
      return yield* runOnce(db, sql, readOnly, parameters);
    } catch {
      // If the fault is its own, it fails again.
    }
  }
  if (!readOnly || isHeld(db)) yield* outsideOthers(db);
  return yield* runOnce(db, sql, readOnly, parameters);
}

/** The road of a statement: log, trace, connection, driver, and back. */
function* runOnce(
  db: Database,
  sql: string,
  readOnly: boolean,
  parameters: readonly unknown[],
  ownClient?: SqlClient,
): Generator<unknown, SqlResult, any> {
  const record = db.log(`Execute SQL: ${sql}`);
  db.handleAutoClose(1);
  if (!readOnly) db.lastRowsAffected = db.lastInsertId = undefined;
  const item = traceQuery(db, 'query', sql, parameters);
  const start = performance.now();
  let result: SqlResult;
  try {
    const client = ownClient ?? (yield* open(db));
    result = yield* settled(db._executeSQL(client, sql, readOnly, parameters));
  } catch (error) {
    db.handleAutoClose(-1);
    if (!ownClient && db.dialect.isPassing(Object(error))) db.passingFailure = error;
    if (record) db.log(error, record);
    traceFailure(db, item, error);
    throw error;
  }
  db.handleAutoClose(-1);
  if (record) db.log(readOnly ? result : 'OK', record);

  const elapsed = Math.round(performance.now() - start);
  if (readOnly) result.times ??= { qry: elapsed };
  else db.readInfoFromResult(sql, result);
  if (item) {
    traceResult(db, item, {
      ...(readOnly
        ? {
            'Total rows': db.getRowCount(result),
            Data: rowsText(db, result.rows.slice(0, tracedRows)),
          }
        : { 'Records affected': db.lastRowsAffected }),
      'Elapsed time (ms)': elapsed,
    });
  }
  return result;
}

export function* executeSQL(
  db: Database,
  sql: string,
  readOnly: boolean,
  parameters: readonly unknown[],
): Generator<unknown, SqlResult | number | undefined, any> {
  const result = yield* runStatement(db, sql, readOnly, parameters);
  return readOnly ? result : result.rowsAffected;
}
