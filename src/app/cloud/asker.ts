import type { Session } from '../../server/core/session/session.ts';
import type { DocumentClass } from '../../server/documents/types.ts';
import { CVDB, type DocumentName } from '../documents/registry.ts';
import { memberNow, provedMember } from './login.ts';
import { ownWork } from './own-work.ts';
import type { Asker, Question } from './rights.ts';

/** Who asks for what: the words in which the table of rights is asked. */

/** The member of the session as the database had it a minute ago at most: that does for whoever only looks. */
export const onlooker = (app: Session) => ownWork(() => provedMember(app));
/** The same at this very moment: a role may have been taken away since the login. */
export const doer = (app: Session) => ownWork(() => memberNow(app));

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
