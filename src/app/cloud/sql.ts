import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import type { Database } from '../../server/database/database.ts';
import { whole } from '../../server/documents/transaction.ts';

export const databaseOf = (app: Session): Database => app.getDefaultInstance('DBCorvalle') as Database;

/** Runs a statement of PostgreSQL on the session's connection, inside its transaction when there is one. */
export function* sql<R = unknown>(
  app: Session,
  text: string,
  ...parameters: unknown[]
): Generator<unknown, R[], any> {
  return (yield* databaseOf(app).runSQL(text, true, parameters)).rows as R[];
}

/** Stores what the work does as a whole; nothing of it when it fails or answers false. */
export const together = (app: Session, work: () => Waiting<boolean>): Waiting<boolean> =>
  whole(databaseOf(app), work, { done() {}, stored() {}, undone() {} });

/** Until the transaction ends, nobody else does for this member what needs the lock. */
export const lockMember = (app: Session, code: string) =>
  sql(app, 'select 1 from Utenti where Codice = $1 for no key update', code);
