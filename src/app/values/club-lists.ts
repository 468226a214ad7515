import { valueList } from '../../shared/value-list.ts';
import { settings } from '../settings.ts';

/** The codes that the club's tables hold, and the choices that its screens offer. */

export const vlRuolo = valueList({ Amministratore: 'A', Gruppo: 'G', Utente: 'U' });

export const vltStatoEventi = valueList(
  { InCorso: 'I', Effettuato: 'E', Annullato: 'A' },
  { InCorso: 'In Corso' },
);

export const vltLocation = valueList({ Valdessa: 'R', Quarzeno: 'B', Altro: 'A' }, settings.venues);

/** The club's contacts, as the events' information shows them. They are settings of the app. */
export const contacts = {
  numero1: '0000000001',
  numero2: '0000000002',
  numero3: '+39 0000000003',
  club: settings.club.email,
  valdessa: 'valdessa@example.org',
};

export const vltContattiInfo = valueList(
  { Nessuno: 0, Numero1: 1, Numero2: 2, Email1: 3, Email2: 4, Numero3: 5 },
  {
    Nessuno: 'Nessuno\n',
    Numero1: `${contacts.numero1} - ${contacts.valdessa}`,
    Numero2: `${contacts.numero2} - ${contacts.club}`,
    Email1: contacts.club,
    Email2: contacts.valdessa,
    Numero3: `${contacts.numero3}\n`,
  },
);

/** What a memo on the notice board reports. */
export const vltTipoNotifica = valueList(
  {
    Utente: 'U',
    Evento: 'E',
    Giro: 'G',
    Merchandising: 'M',
    Partecipazione: 'P',
    Video: 'V',
    Prenotazione: 'R',
    NoPartecipazione: 'N',
    EventoCancellato: 'D',
    EventoConcluso: 'C',
    PrenotazioneMod: 'O',
    PrenotazioneDel: 'L',
    EventoAnnullato: 'A',
    News: 'W',
    TerzoTempo: 'T',
    NoTerzoTempo: 'Z',
  },
  { PrenotazioneMod: 'Prenotazione', PrenotazioneDel: 'Prenotazione' },
);

export const vltPresenza = valueList(
  { NonDefinito: 'ND', Quarzeno: 'QZ', Valdessa: 'R', Altro: 'A' },
  {
    NonDefinito: 'Non definito',
    Quarzeno: `${settings.venues.Quarzeno}\n`,
    Valdessa: `${settings.venues.Valdessa}\n`,
  },
);

export const vltTipoPartecipante = valueList({ Evento: 'E', TerzoTempo: 'T' });
export const vltTipoEvento = valueList({ Mtb: 'G', Incontro: 'E' });
export const vlTipoVideo = valueList({ Istituzionale: 'I', Altro: 'A' });
export const vlStatoPrenotazione = valueList({ Prenotato: 'P', Ritirato: 'C' });
export const vltStatoMerchand = valueList({ Prenotabile: 'O', Disponibile: 'D' });
export const vltStatoIscrizione = valueList({ Aperta: 'A', Firmata: 'F' });
export const vltTipoParametro = valueList({ QuotaAssociativa: 1 }, { QuotaAssociativa: 'Quota associativa' });

/** Which place of an event the map sets. */
export const vlTipoGmap = valueList({ Ritrovo: 'R', Partenza: 'P', TerzoTempo: 'T' });
export const vlTipoMail = valueList({ ResetPassword: 1, CertificatoErrato: 2 });

export const vltMesi = valueList({
  Gennaio: 1,
  Febbraio: 2,
  Marzo: 3,
  Aprile: 4,
  Maggio: 5,
  Giugno: 6,
  Luglio: 7,
  Agosto: 8,
  Settembre: 9,
  Ottobre: 10,
  Novembre: 11,
  Dicembre: 12,
});

/** The swipe action of memos and news. */
export const SwipeElimina = valueList({ Elimina: 'Elimina' }, { Elimina: { s: 'danger' } });

/** What a photo that is taken or removed shows. */
export const vlTipoFoto = valueList({ Avatar: 'A', Fototessera: 'F', Mtb: 'M', Certificato: 'C' });

/** The screen that opened the privacy notice, and to which it goes back. */
export const vltViewApertura = valueList(
  { Registrazione: 'R', Home: 'H' },
  { Registrazione: 'App.Registrazione', Home: 'App.Home' },
);
