import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import type { Document } from '../../server/documents/document.ts';
import type { DocumentClass } from '../../server/documents/types.ts';
import type { Bacheca } from '../documents/bacheca.ts';
import type { Evento } from '../documents/evento.ts';
import type { Giro } from '../documents/giro.ts';
import type { Merchandising } from '../documents/merchandising.ts';
import type { News } from '../documents/news.ts';
import type { Prenotazione } from '../documents/prenotazione.ts';
import { CVDB } from '../documents/registry.ts';
import type { Video } from '../documents/video.ts';
import { memoTypes, type MemoCode, type MemoType } from '../rules/memo-types.ts';
import { vltTipoNotifica } from '../values/club-lists.ts';

/** Writes a memo on the notice board, and gives whether it is stored. Whoever asks for the news is pushed after that. */
export function* createMemo(app: Session, member: string, type: MemoCode, subject: string): Waiting<boolean> {
  const memo = new CVDB.Bacheca(app);
  memo.inserted = true;
  Object.assign(memo, { InviaNotifica: true, IDUtente: member, Tipo: type, IDCodice: subject });
  // What a phone writes is worded by the cloud, whatever the phone makes of it.
  if (!app.runsLocally()) {
    Object.assign(memo, yield* wordMemo(app, member, type, subject));
    if (type === vltTipoNotifica.Evento) yield* closeAnnouncement(app, subject);
  }
  return yield* memo.save();
}

type Wording = Pick<Bacheca, 'Messaggio'> & Partial<Pick<Bacheca, 'TipoDue' | 'InviaNotifica'>>;

/** How a memo reads, and what goes with it. About something that is not there any more it says nothing. */
export function* wordMemo(app: Session, member: string, type: MemoCode, subject: string): Waiting<Wording> {
  const kind = memoTypes[type] as MemoType | undefined;
  if (!kind) return { Messaggio: '' };
  const { about, names, text, showsKind } = kind;
  const thing = about && (yield* classOf(about).loadByKey(app, { Codice: subject }));
  if (about && !thing) return { Messaggio: '' };

  const title = thing ? yield* titleOf(thing) : subject;
  const code = { member, owner: thing?.IDUtente, itself: subject }[names];
  const nick = (yield* CVDB.Utente.loadByKey(app, { Codice: code }))?.NickName;
  const event = thing instanceof CVDB.Evento ? thing : undefined;
  const day = event && app.locale.moment(event.DaData).format('DD/MM/YYYY');
  return {
    Messaggio: text({ nick, title, event, day }),
    ...(event && showsKind ? { TipoDue: event.Tipo } : {}),
    ...(thing instanceof CVDB.News ? { InviaNotifica: thing.InviaNotifica } : {}),
  };
}

type Thing = Evento | Giro | Merchandising | News | Prenotazione | Video;

const classOf = (name: NonNullable<MemoType['about']>) =>
  CVDB[name] as unknown as typeof Document & DocumentClass<Thing>;

/** Bookings go by the name of what is booked. */
function* titleOf(thing: Thing): Waiting<string | null | undefined> {
  if ('Titolo' in thing) return thing.Titolo;
  if ('NomeProdotto' in thing) return thing.NomeProdotto;
  const item = yield* CVDB.Merchandising.loadByKey(thing.app!, { Codice: thing.IDMerchandising });
  return item?.NomeProdotto;
}

/** An event is announced once. */
function* closeAnnouncement(app: Session, Codice: string): Waiting<void> {
  const event = yield* CVDB.Evento.loadByKey(app, { Codice });
  if (!event?.InviaNotifica) return;
  Object.assign(event, { InviaNotifica: false, TestoNotifica: '' });
  yield* event.save();
}
