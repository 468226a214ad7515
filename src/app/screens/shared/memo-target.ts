import type { Waiting } from '../../../shared/coroutine.ts';
import type { Bacheca } from '../../documents/bacheca.ts';
import { CVDB } from '../../documents/registry.ts';
import type { MemoCode } from '../../rules/memo-types.ts';
import { webAddress } from '../../rules/web-address.ts';
import { find } from '../../services/find.ts';
import { vltTipoNotifica as type } from '../../values/club-lists.ts';
import type { ClubScreen } from '../screen.ts';
import { openItem } from '../shop/open-item.ts';

interface TargetOptions {
  /** A member who is not there any more has an empty profile. */
  emptyProfile?: boolean;
}
type Opening = (screen: ClubScreen, code: string, options?: TargetOptions) => Waiting<void>;

function* member(screen: ClubScreen, Codice: string, options?: TargetOptions): Waiting<void> {
  const utente = yield* find(CVDB.Utente, screen.app, { Codice });
  if (utente) screen.push('ProfiloPubblico', { utente });
  else if (options?.emptyProfile) screen.push('ProfiloPubblico');
}
function* event(screen: ClubScreen, Codice: string): Waiting<void> {
  const doEv = yield* find(CVDB.Evento, screen.app, { Codice });
  if (doEv) screen.push('EventoDettaglio', { doEv });
}
function* booking(screen: ClubScreen, Codice: string): Waiting<void> {
  const prenot = yield* find(CVDB.Prenotazione, screen.app, { Codice });
  if (!prenot) return;
  const gadget = yield* find(CVDB.Merchandising, screen.app, { Codice: prenot.IDMerchandising });
  if (gadget) screen.push('MercandisingDettaglio', { gadget, prenot });
}
function* item(screen: ClubScreen, Codice: string): Waiting<void> {
  const gadget = yield* find(CVDB.Merchandising, screen.app, { Codice });
  if (gadget) yield* openItem(screen, gadget);
}
function* ride(screen: ClubScreen, Codice: string): Waiting<void> {
  const giro = yield* find(CVDB.Giro, screen.app, { Codice });
  if (giro) screen.push('GiroDettaglio', { giro });
}
function* newsItem(screen: ClubScreen, Codice: string): Waiting<void> {
  const news = yield* find(CVDB.News, screen.app, { Codice });
  if (news) screen.push('NewsDettaglio', { news });
}
function* video(screen: ClubScreen, Codice: string): Waiting<void> {
  const address = webAddress((yield* find(CVDB.Video, screen.app, { Codice }))?.LInk);
  if (address) yield* screen.app.open(address, '_system');
}

const openings: Readonly<Partial<Record<MemoCode, Opening>>> = {
  [type.Utente]: member,
  [type.Evento]: event,
  [type.EventoConcluso]: event,
  [type.EventoAnnullato]: event,
  [type.Partecipazione]: event,
  [type.NoPartecipazione]: event,
  [type.TerzoTempo]: event,
  [type.NoTerzoTempo]: event,
  [type.Prenotazione]: booking,
  [type.PrenotazioneMod]: booking,
  [type.Merchandising]: item,
  [type.Giro]: ride,
  [type.News]: newsItem,
  [type.Video]: video,
};

/** Opens what a memo is about. Nothing opens for what is not there any more. */
export function* openTarget(
  screen: ClubScreen,
  { Tipo, IDCodice }: Bacheca,
  options?: TargetOptions,
): Waiting<void> {
  const open = openings[Tipo as MemoCode];
  if (open && IDCodice) yield* open(screen, IDCodice, options);
}
