import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import { Forbidden } from '../../server/documents/refusal.ts';
import { inBatches } from './batches.ts';
import { CVDB } from './registry.ts';
import type { Utente } from './utente.ts';

const memberOf = inBatches<Utente>(function* (app, codes) {
  try {
    const members = yield* CVDB.Utente.loadCollection(app, { Codice: codes });
    return new Map(members.getLoopCollection().map((member) => [member.Codice, member]));
  } catch (error) {
    if (error instanceof Forbidden) return new Map(); // the documents are for strangers, and the members are not
    throw error;
  }
});

/**
 * The member whose name or picture a loaded document shows. All documents of a list take one statement. Nothing on a
 * phone: its documents bring along what the cloud has filled in.
 */
export function* shownMember(app: Session, code: string | null | undefined): Waiting<Utente | undefined> {
  return code && !app.runsLocally() ? yield* memberOf(app, code) : undefined;
}
