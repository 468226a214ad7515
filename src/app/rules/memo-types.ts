import { encodeMarkup } from '../../shared/markup.ts';
import type { ValueOf } from '../../shared/value-list.ts';
import type { Evento } from '../documents/evento.ts';
import type { DocumentName } from '../documents/registry.ts';
import type { Utente } from '../documents/utente.ts';
import { vltStatoEventi, vltTipoNotifica } from '../values/club-lists.ts';

/** What the notice board reports: what each type of memo is about, whom it names, how it reads and who hears of it. */

export type MemoCode = ValueOf<typeof vltTipoNotifica>;

/** The switch with which members ask for the pushes of some types. */
export type PushFlag = Extract<keyof Utente, `Notif${string}`>;

/** What a text tells. */
export interface MemoFacts extends Partial<Pick<Evento, 'Stato' | 'Annotazione' | 'InviaNotifica'>> {
  /** The nick name of whom it names; nothing when that member is not there any more. */
  nick?: string | null;
  title?: string | null;
  /** The event's day. */
  day?: string;
}

export interface MemoType {
  /** The document whose key the memo holds; null when it holds a title, or the key of the member whom it names. */
  about: Extract<
    DocumentName,
    'Evento' | 'Giro' | 'Merchandising' | 'News' | 'Prenotazione' | 'Video'
  > | null;
  /** Who has done it: the member for whom the memo is written, the document's owner, or whose key the memo holds. */
  names: 'member' | 'owner' | 'itself';
  /** null: nobody is pushed. */
  push: PushFlag | null;
  text: (facts: MemoFacts) => string;
  /** The memo keeps the event's kind, for its icon. */
  showsKind?: true;
}

/** A value between tags. Apostrophes stay, since the texts are also read as they stand. */
const shown = (value: string | null | undefined): string =>
  encodeMarkup(value ?? '').replaceAll('&#39;', "'");

/** The text of a push: it has no bold type, and shows what a memo has to encode. */
export const plainText = (memo: string | null | undefined): string =>
  (memo ?? '')
    .replace(/<\/?b>/g, '')
    .replace(/&(amp|lt|gt|quot);/g, (_, name: keyof typeof characters) => characters[name]);
const characters = { amp: '&', lt: '<', gt: '>', quot: '"' };

/** Somebody has done something with something. */
const says =
  (deed: string) =>
  ({ nick, title }: MemoFacts): string =>
    nick == null ? '' : `<b>${shown(nick)}</b> ${deed}: <b>${shown(title)}</b>`;

const signedUp = ({ nick }: MemoFacts): string =>
  nick == null ? '' : `Si è registrato: <b>${shown(nick)}</b>`;

const isNew = says('ha creato un nuovo evento');
/** Staff want it announced: then it counts what it is, not who has written it down. */
const created = (facts: MemoFacts): string =>
  facts.InviaNotifica ? `<b>${shown(facts.title)}</b> - ${facts.day}` : isNew(facts);

function ended(facts: MemoFacts): string {
  const { Stato, Annotazione } = facts;
  const text = says(`ha ${Stato === vltStatoEventi.Effettuato ? 'concluso' : 'annullato'} l'evento`)(facts);
  return text && Annotazione?.trim() ? `${text}<br>${shown(Annotazione)}` : text;
}

const code = vltTipoNotifica;

export const memoTypes: Readonly<Record<MemoCode, MemoType>> = {
  [code.Utente]: { about: null, names: 'itself', push: 'NotifUtenti', text: signedUp },
  [code.Evento]: { about: 'Evento', names: 'owner', push: 'NotifEventi', text: created, showsKind: true },
  [code.Giro]: {
    about: 'Giro',
    names: 'owner',
    push: 'NotifGiri',
    text: says('ha inserito un nuovo giro'),
  },
  [code.Merchandising]: {
    about: 'Merchandising',
    names: 'owner',
    push: 'NotifMercha',
    text: says('ha inserito un nuovo gadget'),
  },
  [code.Partecipazione]: {
    about: 'Evento',
    names: 'member',
    push: 'NotifPartecipa',
    text: says(" partecipa all'evento"),
  },
  [code.Video]: {
    about: 'Video',
    names: 'owner',
    push: 'NotifVideo',
    text: says('ha inserito un nuovo video'),
  },
  [code.Prenotazione]: {
    about: 'Prenotazione',
    names: 'owner',
    push: 'NotifPrenota',
    text: says('ha prenotato'),
  },
  [code.NoPartecipazione]: {
    about: 'Evento',
    names: 'member',
    push: 'NotifPartecipa',
    text: says("NON partecipa all'evento"),
  },
  [code.EventoCancellato]: {
    about: null,
    names: 'member',
    push: 'NotifEventi',
    text: says("ha rimosso l'evento"),
  },
  [code.EventoConcluso]: {
    about: 'Evento',
    names: 'member',
    push: 'NotifEventi',
    text: ended,
    showsKind: true,
  },
  [code.PrenotazioneMod]: {
    about: 'Prenotazione',
    names: 'owner',
    push: null,
    text: says('ha modificato la sua prenotazione per'),
  },
  [code.PrenotazioneDel]: {
    about: 'Merchandising', // the booking is gone
    names: 'member',
    push: null,
    text: says('ha eliminato la sua prenotazione per'),
  },
  [code.EventoAnnullato]: {
    about: 'Evento',
    names: 'member',
    push: 'NotifEventi',
    text: ended,
    showsKind: true,
  },
  [code.News]: { about: 'News', names: 'owner', push: 'NotifNews', text: says('ha inserito una news') },
  [code.TerzoTempo]: {
    about: 'Evento',
    names: 'member',
    push: 'NotifTT',
    text: says(" partecipa al terzo tempo dell'evento"),
  },
  [code.NoTerzoTempo]: {
    about: 'Evento',
    names: 'member',
    push: 'NotifTT',
    text: says("NON partecipa al terzo tempo dell'evento"),
  },
};
