import type { Iscrizione } from '../documents/iscrizione.ts';

/** What an application for membership must say. */

type Application = Readonly<Partial<Iscrizione>>;
type Column = keyof Iscrizione;

/** Whoever is born on the limit or before it is of age. */
interface Applicant {
  adult: boolean;
  limit: Date;
}
type Fault = (value: unknown, applicant: Applicant) => boolean;

const missing = (value: unknown): boolean => value === null || value === undefined || value === '';
const blank = (value: unknown): boolean => missing(value) || !String(value).trim();
const short = (code: unknown): boolean => !missing(code) && String(code).length < 16;
const tooYoung: Fault = (born, { adult, limit }) => adult && born instanceof Date && born > limit;
const tooOld: Fault = (born, { adult, limit }) => !adult && born instanceof Date && born <= limit;
const ofMinor =
  (fault: Fault): Fault =>
  (value, applicant) =>
    !applicant.adult && fault(value, applicant);

const rules: readonly [Column, Fault, string][] = [
  ['Cognome', blank, "Il campo 'Cognome' non può essere vuoto."],
  ['Nome', blank, "Il campo 'Nome' non può essere vuoto."],
  ['LuogoNascita', missing, 'Inserire il luogo di nascita.'],
  ['DataNascita', missing, 'Inserire la data di nascita.'],
  ['DataNascita', tooYoung, 'Sei maggiorenne? Controlla la data.'],
  ['DataNascita', tooOld, 'Sei minorenne? Controlla la data.'],
  ['CittaResidenza', missing, 'Inserire la città di residenza.'],
  ['ProvinciaResidenza', missing, 'Inserire la provincia di residenza.'],
  ['ViaResidenza', missing, 'Inserire la via di residenza.'],
  ['NumeroViaResidenza', missing, 'Inserire il numero civico di residenza.'],
  ['Telefono', missing, 'Inserire il numero di telefono.'],
  ['Email', missing, "Inserire l'indirizzo email."],
  ['CodiceFiscale', missing, 'Inserire il codice fiscale.'],
  ['CodiceFiscale', short, 'Il codice fiscale deve essere di 16 caratteri.'],
  ['Professione', missing, 'Inserire la professione.'],
  ['CognomeNomeGenitore', ofMinor(blank), 'Inserire il cognome e nome del genitore.'],
  ['LuogoNascitaGenitore', ofMinor(blank), 'Inserire il luogo di nascita del genitore.'],
  ['DataNascitaGenitore', ofMinor(missing), 'Inserire la data di nascita del genitore.'],
];

/** What is wrong with an application, by column; an empty text where nothing is. */
export function applicationFaults(application: Application, limit: Date): Map<Column, string> {
  const applicant = { adult: application.Maggiorenne === true, limit };
  const faults = new Map<Column, string>();
  for (const [column, isFault, message] of rules) {
    if (isFault(application[column], applicant)) faults.set(column, message);
    else if (!faults.has(column)) faults.set(column, '');
  }
  return faults;
}
