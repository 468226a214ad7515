import type { DataRow } from '../../server/datamap/row.ts';

/**
 * Why the club refuses to save something, in the words that its user reads. Documents carry them to phones as texts, so a
 * new reason needs no more than its line here. One that ends with a colon goes on with a detail.
 */
export const refusals = {
  closedEvent: "Impossibile partecipare quando l'evento è chiuso.",
  tooLate: 'Tempo scaduto per le prenotazioni',
  tooLateForMeal: 'Tempo scaduto per le prenotazioni al terzo tempo: ',
  noQuantity: 'Occorre inserire i seguenti campi: <br>Quantità',
  notEnough: 'Disponibilità non sufficiente',
  alreadyCollected: 'La prenotazione è già stata ritirata',
  bookingGone: 'La prenotazione non esiste più',
  emailTaken: "L'indirizzo email è già registrato",
  noPassword: 'Inserire una password',
  tooManySignUps: 'Troppe iscrizioni, riprova più tardi',
  tooManyRequests: 'Troppe richieste, riprova più tardi',
  noVotesLeft: 'Limite numero voti raggiunto',
} as const;

export type Reason = keyof typeof refusals;

/** What the app says when something can't be saved, for want of a better reason. */
export const refused = 'Rilevati errori durante il salvataggio.';

export type RefusalText =
  | (typeof refusals)[Reason]
  | `${(typeof refusals)['tooLateForMeal']}${string}`
  | typeof refused;

/** What stands beside a field with a text that is too long. */
export const tooLong = (longest: number): string =>
  `${tooLongBegins} ${new Intl.NumberFormat('it').format(longest)} caratteri`;
const tooLongBegins = 'Al massimo';

/** What is too long in a document, by its column. */
export const tooLongTexts = ({
  columnsErrors,
}: Pick<DataRow, 'columnsErrors'>): [name: string, text: string][] =>
  Object.entries(columnsErrors).filter(([, text]) => text.startsWith(tooLongBegins));

const reasons = Object.keys(refusals) as Reason[];

/** Why a document was not saved; nothing when the club has given no reason of its own. */
export const refusalOf = ({ rowError }: { readonly rowError: string }): Reason | undefined =>
  reasons.find((reason) => {
    const text = refusals[reason];
    return rowError === text || (text.endsWith(': ') && rowError.startsWith(text));
  });
