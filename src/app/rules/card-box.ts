import { encodeMarkup } from '../../shared/markup.ts';
import type { Iscrizione } from '../documents/iscrizione.ts';
import type { Utente } from '../documents/utente.ts';
import { settings } from '../settings.ts';
import { vltStatoIscrizione } from '../values/club-lists.ts';

/** What a member's card shows. */
export interface CardBox {
  /** The card holds: it bears the member's name and the year. Otherwise a message lies over the dark picture. */
  valid: boolean;
  /** Markup. */
  text: string;
  year: string;
  /** The year's fee is still to be paid. */
  unpaid: boolean;
}

const welcome = `Benvenuti in ${encodeMarkup(settings.club.everydayName)}!<br><br>Scopri la nostra app e se vuoi partecipare alle attività clicca qui!`;
const thanks =
  "Grazie per l'iscrizione!<br><br>La tessera sarà attiva con il pagamento della prima attività.";

/** Nothing for an application in a state that the card does not know. */
export function cardBox(
  application: Pick<Iscrizione, 'Stato' | 'Pagato'> | null,
  { Cognome, Nome }: Pick<Utente, 'Cognome' | 'Nome'>,
  year: number | null,
): CardBox | undefined {
  if (!application) return { valid: false, text: welcome, year: '', unpaid: true };
  const unpaid = !application.Pagato;
  if (application.Stato === vltStatoIscrizione.Aperta)
    return { valid: false, text: thanks, year: '', unpaid };
  if (application.Stato !== vltStatoIscrizione.Firmata) return undefined;
  return { valid: true, text: encodeMarkup(`${Cognome} ${Nome}`), year: String(year ?? ''), unpaid };
}
