import type { Bacheca } from '../documents/bacheca.ts';
import type { Evento } from '../documents/evento.ts';
import type { Giro } from '../documents/giro.ts';
import type { Iscrizione } from '../documents/iscrizione.ts';
import type { News } from '../documents/news.ts';
import type { Partecipante } from '../documents/partecipante.ts';
import type { Prenotazione } from '../documents/prenotazione.ts';
import type { CVDB, DocumentName } from '../documents/registry.ts';
import type { Utente } from '../documents/utente.ts';
import type { Votazione } from '../documents/votazione.ts';
import { bookingTotal } from '../rules/booking-total.ts';
import { isCount, notEnough } from '../rules/booking.ts';
import { closedEvent, tooLate } from '../rules/joining.ts';
import { noVotesLeft, votesPerYear } from '../rules/votes.ts';
import { webAddress } from '../rules/web-address.ts';
import {
  vlRuolo,
  vlStatoPrenotazione,
  vltPresenza,
  vltStatoEventi,
  vltStatoIscrizione,
  vltTipoNotifica,
  vltTipoPartecipante,
} from '../values/club-lists.ts';

/**
 * Who may do what with the club's documents. Whatever a phone asks for is judged here; what the cloud's own code does is
 * not.
 */

/** The member who asks; null for a stranger. */
export type Asker = Pick<Utente, 'Codice' | 'Ruolo'> | null;

/** What the judgement of some documents needs to know besides. */
export interface Facts {
  /** The event to which a participation belongs, and whether the member has such a row already. */
  event?: {
    Aperto: boolean | null;
    Stato: Evento['Stato'];
    DataScadenzaPr: Date | null;
    /** Why nobody books the meal any more; empty while they may. */
    mealRefusal: string;
    booked: boolean;
  } | null;
  /** The item that a booking books. */
  item?: { Prezzo: number | null; Prenotabile: boolean; Disponibilita: number | null } | null;
  /** The active season's year, and whether the member has applied for it. */
  season?: { year: number; applied: boolean } | null;
  /** The votes that the member has given this year. */
  votes?: { year: number; given: number };
  /** How the cloud words a memo. */
  memo?: { Messaggio: string | null; TipoDue: string | null };
}

export interface Question<D = any> {
  by: Asker;
  /** The document as it would be stored; for a read, the values that it shall have. */
  row: Partial<D>;
  /** What a call passes on. */
  args?: readonly unknown[];
  facts: Facts;
  now: Date;
}

/** What goes with a permission. */
export interface Terms {
  /** Only these columns count; the others stay as they are. */
  only?: readonly string[];
  /** What is stored in these columns, whatever was sent. */
  set?: Readonly<Record<string, unknown>>;
  /** Only documents with these values are shown. */
  where?: Readonly<Record<string, unknown>>;
}

/** A text is a refusal in the user's words. */
type Answer = boolean | string | Terms;
type Rule<D = object> = (question: Question<D>) => Answer;
export type Action = 'read' | 'insert' | 'change' | 'delete';
/** A call that is not named is allowed to members. */
type Rights<D> = Record<Action, Rule<D>> & { calls?: Readonly<Record<string, Rule<D>>> };
type Owned = { IDUtente: unknown };

// ---- Who ----

const nobody = (): boolean => false;
const anybody = (): boolean => true;
const members: Rule = ({ by }) => by !== null;
const staff: Rule = ({ by }) => by?.Ruolo === vlRuolo.Amministratore;
const own: Rule<Owned> = ({ by, row }) => by !== null && row.IDUtente === by.Codice;
const ownRows: Rule = ({ by }) => by !== null && { where: { IDUtente: by.Codice } };
const self: Rule<{ Codice: unknown }> = ({ by, row }) => by !== null && row.Codice === by.Codice;

/** The first rule that allows it holds. */
const either =
  <D>(...rules: Rule<D>[]): Rule<D> =>
  (question) => {
    const answers = rules.map((rule) => rule(question));
    return answers.find((answer) => answer && typeof answer !== 'string') ?? answers.find(Boolean) ?? false;
  };
/** Own documents only, and on these terms. */
const ownWith =
  <D extends Owned>(terms: Rule<D>): Rule<D> =>
  (question) =>
    own(question as Question<Owned>) && terms(question);

const readOnly = { insert: nobody, change: nobody, delete: nobody };
const byStaff = { insert: staff, change: staff, delete: staff };

// ---- On which terms ----

/** What members say of themselves. */
const profile = [
  ...['Nome', 'Cognome', 'NickName', 'Foto', 'Fototessera', 'FotoCertificato', 'DataScadenzaCertificato'],
  ...['NotifUtenti', 'NotifEventi', 'NotifTT', 'NotifMercha', 'NotifPartecipa', 'NotifPrenota', 'NotifNews'],
  ...['NotifGiri', 'NotifVideo', 'MostraProfilo', 'Badge', 'UltimoAccesso'],
  ...['Disclaimer', 'DataAccettazione', 'AccettaInformativa', 'DataInformativa', 'password'],
];

const joinEvent: Rule<Partecipante> = ({ row, facts: { event }, now }) => {
  if (!event || event.booked) return false;
  const terms = { set: { DataOra: now } };
  if (event.Stato !== vltStatoEventi.InCorso) return closedEvent;
  if (row.NumeroTT && !isCount(row.NumeroTT)) return false;
  if (row.Tipo === vltTipoPartecipante.TerzoTempo) return event.mealRefusal || terms;
  if (row.Tipo !== vltTipoPartecipante.Evento) return false;
  if (!event.Aperto) return closedEvent;
  const isLate = event.DataScadenzaPr && now > event.DataScadenzaPr;
  return isLate ? tooLate : terms;
};

const recordDeposit: Rule = (question) => staff(question) && { set: { IDAdmin: question.by!.Codice } };

const bookItem: Rule<Prenotazione> = ({ row, facts: { item }, now }) => {
  const { Quantita } = row;
  if (!item?.Prenotabile) return false;
  if (!isCount(Quantita)) return 'Occorre inserire i seguenti campi: <br>Quantità';
  if (Quantita! > (item.Disponibilita ?? 0)) return notEnough;
  return {
    only: ['IDMerchandising', 'IDUtente', 'Taglia', 'Nota', 'Quantita'],
    set: {
      DataOra: now,
      Stato: vlStatoPrenotazione.Prenotato,
      Unitario: item.Prezzo,
      Totale: bookingTotal(Quantita!, item.Prezzo),
    },
  };
};

const changeBooking: Rule<Prenotazione> = (question) => {
  const { by, facts, now } = question;
  const isOwn = own(question as Question<Owned>);
  const handsOver = staff(question);
  if (!isOwn && !handsOver) return false;
  const { Ritirato: Stato } = vlStatoPrenotazione;
  const handOver = { Stato, IDUtenteConsegna: by!.Codice, DataConsegna: now };
  return {
    only: [...(isOwn ? ['Taglia', 'Nota', 'Unitario'] : []), ...(handsOver ? Object.keys(handOver) : [])],
    set: { Unitario: facts.item?.Prezzo ?? null, ...handOver },
  };
};

const apply: Rule<Iscrizione> = ({ row, facts: { season } }) => {
  if (!season || season.applied || season.year !== row.AnnoIscrizione) return false;
  const { Aperta: Stato } = vltStatoIscrizione;
  const { NonDefinito: Presenza } = vltPresenza;
  const later = { DataFirma: null, NumSocio: null, FotoCertificato: null, Quota: null };
  return { set: { Stato, Presenza, Pagato: false, ...later } };
};

const vote: Rule<Votazione> = ({ facts: { votes }, now }) => {
  if (!votes || votes.given >= votesPerYear) return noVotesLeft;
  return { set: { DataOra: now, Anno: votes.year } };
};

/** The cloud words all memos; phones ask only for those that no save brings about. */
const reportEvent: Rule<Bacheca> = ({ by, row, facts, now }) => {
  const { EventoConcluso, EventoAnnullato, EventoCancellato } = vltTipoNotifica;
  const types: unknown[] = [EventoConcluso, EventoAnnullato, EventoCancellato];
  if (!types.includes(row.Tipo)) return false;
  return { set: { ...facts.memo, IDUtente: by!.Codice, DataOra: now, InviaNotifica: true } };
};

const readOnce = (date: string): Rights<Owned> => ({
  ...readOnly,
  read: ownRows,
  insert: ownWith(({ now }) => ({ set: { [date]: now } })),
});

// ---- The table ----

type Table = { readonly [N in DocumentName]: Rights<InstanceType<(typeof CVDB)[N]>> };

const table: Table = {
  Utente: {
    read: ({ by, row }) => by !== null || (Boolean(row.Email) && { where: { Email: row.Email } }),
    insert: ({ by }) => by === null && { only: [...profile, 'Email', 'Password'] },
    change: (question) => self(question) && { only: profile, set: { UltimoAccesso: question.now } },
    delete: nobody,
    calls: {
      loadByCredentials: anybody,
      sendPasswordEmail: anybody,
      changePwd: self,
      contatoreBachecaNonLette: self,
      mailpassword: staff,
      certificatoErrato: staff,
    },
  },
  Evento: { read: members, ...byStaff },
  Merchandising: { read: members, ...byStaff },
  Acconto: { read: staff, insert: recordDeposit, change: recordDeposit, delete: staff },
  Partecipante: {
    read: members,
    insert: either<Partecipante>(staff, ownWith(joinEvent)),
    change: nobody,
    delete: either<Partecipante>(staff, own),
  },
  Giro: { read: members, ...byStaff, delete: either<Giro>(staff, own) },
  News: {
    read: members,
    ...byStaff,
    delete: either<News>(staff, own),
    calls: { contatoreNewsNonLette: ({ by, args }) => by !== null && args?.[0] === by.Codice },
  },
  Prenotazione: {
    read: members,
    insert: ownWith(bookItem),
    change: changeBooking,
    delete: own,
    calls: { mailDisponibile: nobody, mailPrenotabile: nobody },
  },
  Bacheca: {
    read: members,
    insert: (question) => staff(question) && reportEvent(question),
    change: nobody,
    delete: staff,
  },
  BachecaLettura: readOnce('DataLettura'),
  NewsLettura: readOnce('DataLettura'),
  Iscrizione: { ...readOnly, read: either(staff, ownRows), insert: ownWith(apply) },
  Mtb: { read: members, insert: own, change: own, delete: own },
  Video: {
    ...readOnly,
    read: members,
    insert: ({ by, row, now }) =>
      by !== null && Boolean(webAddress(row.LInk)) && { set: { DataInserimento: now } },
  },
  Votazione: { ...readOnly, read: members, insert: ownWith(vote) },
  Dispositivo: { ...readOnly, read: ownRows },
  Stagione: { ...readOnly, read: members },
  Parametro: { ...readOnly, read: members },
  TipoAttivita: { ...readOnly, read: members },
  TotaleTaglia: { ...readOnly, read: members },
  Log: { ...readOnly, read: staff },
  Accesso: {
    ...readOnly,
    read: nobody,
    calls: { verificaTokenAccesso: anybody, chiudiAccesso: anybody },
  },
  Conclusione: { ...readOnly, read: nobody, calls: { concludi: staff } },
};

/** What the app says when it can't save, for want of a better reason. */
export const refused = 'Rilevati errori durante il salvataggio.';

/** Gives the terms on which something may be done, or a refusal in the user's words. Calls stand beside the actions. */
export function judge(name: DocumentName, action: string, question: Question): Terms | string {
  const { calls = {}, ...actions } = table[name] as Rights<any>;
  const rule = Object.hasOwn(actions, action)
    ? actions[action as Action]
    : Object.hasOwn(calls, action)
      ? calls[action]!
      : members;
  const answer = rule(question);
  if (answer === true) return {};
  return answer || refused;
}

/** The properties of a member that stay on the cloud, or with the member. */
export function withheld(
  by: Asker,
  member: Pick<Utente, 'Codice' | 'MostraProfilo'>,
  all: readonly string[],
): readonly string[] {
  if (!by) return all.filter((name) => name !== 'Codice' && name !== 'Email');
  if (by.Codice === member.Codice) return ['Password'];
  return ['Password', ...kept, ...(member.MostraProfilo ? [] : ['Email'])];
}
const kept = [
  ...['Fototessera', 'FotoCertificato', 'DataScadenzaCertificato'],
  ...['Disclaimer', 'DataAccettazione', 'AccettaInformativa', 'DataInformativa'],
];
