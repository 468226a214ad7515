import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import type { Database } from '../../server/database/database.ts';
import { whole } from '../../server/documents/transaction.ts';

export const databaseOf = (app: Session): Database => app.getDefaultInstance('DBCorvalle') as Database;

/** What changes rows waits for the end of others' transactions, or it would be undone with them. */
const changesRows = /\b(insert into|update|delete from)\b/i;

/** Runs a statement of PostgreSQL on the session's connection, inside its transaction when there is one. */
export function* sql<R = unknown>(
  app: Session,
  text: string,
  ...parameters: unknown[]
): Generator<unknown, R[], any> {
  return (yield* databaseOf(app).runSQL(text, !changesRows.test(text), parameters)).rows as R[];
}

/** Stores what the work does as a whole; nothing of it when it fails or answers false. */
export const together = (app: Session, work: () => Waiting<boolean>): Waiting<boolean> =>
  whole(databaseOf(app), work, { done() {}, stored() {}, undone() {} });

/**
 * Until the transaction ends, nobody else does for these members what needs the lock. Everybody locks them in the same order,
 * and in a statement of its own: an update that locks as well still looks for the rows as they were before it had to wait. In
 * both cases two could wait for each other.
 */
export const lockMembers = (app: Session, codes: readonly string[]) =>
  sql(app, 'select 1 from Utenti where Codice = any($1) order by Codice for no key update', codes);
export const lockMember = (app: Session, code: string) => lockMembers(app, [code]);

/** Until the transaction ends, nobody else does the same with the same thing. */
export const lock = (app: Session, deed: string, thing = '') =>
  sql(app, 'select pg_advisory_xact_lock(hashtext($1), hashtext($2))', deed, thing);
