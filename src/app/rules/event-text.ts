import { encodeMarkup } from '../../shared/markup.ts';
import type { Evento } from '../documents/evento.ts';
import type { Partecipante } from '../documents/partecipante.ts';
import { contacts, vltContattiInfo } from '../values/club-lists.ts';

/** What the screens of an event say about it. */

/** Writes a point in time in the user's time zone; empty without one. */
export type Format = (date: Date | null, pattern: string) => string;

export const patterns = { day: 'DD/MM/YYYY', time: 'HH:mm', deadline: 'DD/MM/YYYY HH:mm' };

/** The day, or the first and the last one. */
export function dayLine({ DaData, AData }: Pick<Evento, 'DaData' | 'AData'>, format: Format): string {
  const days = new Set([DaData, AData].map((date) => format(date, patterns.day)));
  return [...days].filter(Boolean).join(' - ');
}

/** When and where everybody meets, as markup. */
export function meetingLines(
  { OraRitrovo, LuogoRitrovo }: Pick<Evento, 'OraRitrovo' | 'LuogoRitrovo'>,
  format: Format,
): string {
  const time = format(OraRitrovo, patterns.time);
  return [time && `Ore ${time}`, encodeMarkup(LuogoRitrovo ?? '')].filter(Boolean).join('<br>');
}

/** Empty unless both are known. */
export const startLine = (
  { OraPartenza, LuogoPartenza }: Pick<Evento, 'OraPartenza' | 'LuogoPartenza'>,
  format: Format,
): string =>
  OraPartenza && LuogoPartenza ? `Ore ${format(OraPartenza, patterns.time)} ${LuogoPartenza}` : '';

/** Where and when the meal is, as markup. What is not known yet is left out. */
export function mealText(
  event: Pick<Evento, 'LuogoTT' | 'NomeLuogoTT' | 'OraTT' | 'DataScadenzaTT'>,
  format: Format,
): string {
  const known = (before: string, value: string | null): string =>
    value ? `${before}<strong>${encodeMarkup(value)}</strong>` : '';
  const places = [known(' in  ', event.LuogoTT), known(' presso ', event.NomeLuogoTT)].filter(Boolean);
  const time = known(' alle ore ', format(event.OraTT, patterns.time));
  const deadline = known('<br><br>Termine Prenotazione ', format(event.DataScadenzaTT, patterns.deadline));
  return `Il terzo tempo si terrà${places.join(',')}${time}.${deadline}`;
}

/** How many somebody brings to the meal, and whom. */
export const companyText = ({ NumeroTT, ConChi }: Pick<Partecipante, 'NumeroTT' | 'ConChi'>): string =>
  [NumeroTT ?? 0, ConChi?.trim()].filter(Boolean).join(': ');

const contactsByCode: Readonly<Record<number, { phone: string; email: string }>> = {
  [vltContattiInfo.Numero1]: { phone: `+39${contacts.numero1}`, email: contacts.valdessa },
  [vltContattiInfo.Numero2]: { phone: contacts.numero2, email: contacts.club },
  [vltContattiInfo.Email1]: { phone: '', email: contacts.club },
  [vltContattiInfo.Email2]: { phone: '', email: contacts.valdessa },
  [vltContattiInfo.Numero3]: { phone: contacts.numero3, email: '' },
};

/** Whom one asks about an event; nothing when nobody is named. */
export const contactOf = ({ TipoContattoInfo: code }: Pick<Evento, 'TipoContattoInfo'>) =>
  code === null ? undefined : contactsByCode[code];
