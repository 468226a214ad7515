import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import { cloud } from '../documents/cloud.ts';
import { CVDB } from '../documents/registry.ts';
import type { MemoCode } from '../rules/memo-types.ts';
import { vltTipoNotifica } from '../values/club-lists.ts';

/** Writes a memo on the notice board, and gives whether it is stored. Whoever asks for the news is pushed after that. */
export function* createMemo(app: Session, member: string, type: MemoCode, subject: string): Waiting<boolean> {
  const memo = new CVDB.Bacheca(app);
  memo.inserted = true;
  Object.assign(memo, { InviaNotifica: true, IDUtente: member, Tipo: type, IDCodice: subject });
  // What a phone writes is worded by the cloud, whatever the phone makes of it.
  if (!app.runsLocally()) {
    Object.assign(memo, yield* cloud.wordMemo(app, member, type, subject));
    if (type === vltTipoNotifica.Evento) yield* closeAnnouncement(app, subject);
  }
  return yield* memo.save();
}

/** An event is announced once. */
function* closeAnnouncement(app: Session, Codice: string): Waiting<void> {
  const event = yield* CVDB.Evento.loadByKey(app, { Codice });
  if (!event?.InviaNotifica) return;
  Object.assign(event, { InviaNotifica: false, TestoNotifica: '' });
  yield* event.save();
}
