import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import type { Collection } from '../../server/documents/collection.ts';
import { CVDB } from '../documents/registry.ts';
import type { Utente } from '../documents/utente.ts';

/** More than a club has: with the longest names, they fill a list. */
const mostMembers = 4000;

/** The club's members, to choose from. However many somebody signs up, those who were there before can be chosen. */
export function* loadMembers(app: Session, orderBy: string): Waiting<Collection<Utente>> {
  const oldest = { orderBy: 'DataIscrizione', maxRows: mostMembers };
  const members = yield* CVDB.Utente.loadCollection(app, {}, oldest);
  members.orderBy = orderBy;
  return members;
}

/** Adds those of them that are missing. */
export function* addMembers(members: Collection<Utente>, codes: ReadonlySet<string>): Waiting<void> {
  const known = new Set(members.getLoopCollection().map(({ Codice }) => Codice));
  const missing = [...codes].filter((code) => !known.has(code));
  if (!missing.length) return;
  const found = yield* CVDB.Utente.loadCollection(members.app!, { Codice: missing });
  for (const member of found.getLoopCollection()) members.add(member, { takeOwnership: true });
}
