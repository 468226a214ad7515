import type { Session } from '../../server/core/session/session.ts';
import type { DocumentClass } from '../../server/documents/types.ts';
import { CVDB, type DocumentName } from '../documents/registry.ts';
import { provedCode } from './login.ts';
import type { Asker, Question } from './rights.ts';
import { sql } from './sql.ts';

/** Who asks for what: the words in which the table of rights is asked. */

const minute = 60_000;
const latest = new WeakMap<Session, { by: NonNullable<Asker>; until: number }>();

/** The member of the session at this very moment: a role may have been taken away since the login. */
export function* doer(app: Session): Generator<unknown, Asker, any> {
  const code = provedCode(app);
  if (!code) return null;
  const role = 'select Codice as "Codice", Ruolo as "Ruolo" from Utenti where Codice = $1';
  const [by] = yield* sql<NonNullable<Asker>>(app, role, code);
  if (!by) return null;
  latest.set(app, { by, until: performance.now() + minute });
  return by;
}

/** The same as it was a minute ago at most, which does for whoever only looks: a screen loads many things. */
export function* onlooker(app: Session): Generator<unknown, Asker, any> {
  const known = latest.get(app);
  const holds = known && known.by.Codice === provedCode(app) && known.until > performance.now();
  return holds ? known.by : yield* doer(app);
}

const prefix = 'CVDB.';
export const isClubClass = (documentClass: DocumentClass): boolean =>
  documentClass.getClassName().startsWith(prefix);

export function nameOf(documentClass: DocumentClass): DocumentName {
  const className = documentClass.getClassName();
  const name = className.replace(prefix, '');
  if (!Object.hasOwn(CVDB, name)) throw new Error(`${className} don't allows remote calls`);
  return name as DocumentName;
}

export const questionOf = (app: Session, by: Asker, row: object): Question => ({
  by,
  row,
  facts: {},
  now: app.locale.now().toDate(),
});
