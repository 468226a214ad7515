import type { Database } from '../database.ts';
import type { SqlCommand } from '../model/schema.ts';

/** Runs all statements or none. */
export function* runWhole(db: Database, list: SqlCommand[]): Generator<unknown, void, any> {
  yield* db.beginTransaction();
  try {
    yield* db.executeCommands(list);
  } catch (error) {
    try {
      yield* db.rollbackTransaction();
    } catch {
      // The first error says what went wrong.
    }
    throw error;
  }
  yield* db.commitTransaction();
}
