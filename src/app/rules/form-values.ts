import { encodeMarkup } from '../../shared/markup.ts';
import type { Iscrizione } from '../documents/iscrizione.ts';

export type FormName = 'application' | 'release';

/** Keeps the line under an empty value in its place. */
const blank = '&nbsp';

/**
 * What stands in the places of a printed form, as markup by the names of the places. Guardians sign for minors; the club's
 * season goes on into the next year.
 */
export function formValues(
  form: FormName,
  application: Readonly<Partial<Iscrizione>>,
  dayOf: (date: Date) => string,
): Record<string, string> {
  const { Cognome, Nome, AnnoIscrizione: year, CognomeNomeGenitore: guardian } = application;
  const text = (value: unknown): string => encodeMarkup(String(value ?? ''));
  const day = (date: Date | null | undefined): string => (date ? text(dayOf(date)) : '');
  const name = text(`${Cognome} ${Nome}`);
  return {
    cognomeNome: name,
    luogoNascita: text(application.LuogoNascita),
    dataNascita: day(application.DataNascita),
    cittaRes: text(application.CittaResidenza),
    provRes: text(application.ProvinciaResidenza),
    viaRes: text(application.ViaResidenza),
    numRes: text(application.NumeroViaResidenza),
    tel: text(application.Telefono),
    email: text(application.Email),
    codFis: text(application.CodiceFiscale),
    professione: text(application.Professione),
    annoIscrizione: form === 'release' ? `${year}/${Number(year) + 1}` : String(year),
    cognomeNomeGenitore: text(guardian) || blank,
    cognomeNomeConsenso: guardian ? name : blank,
    luogoNascitaGenitore: text(application.LuogoNascitaGenitore) || blank,
    dataNascitaGenitore: day(application.DataNascitaGenitore) || blank,
    ...(form === 'application' ? { dataIscrizione: day(application.DataCompilazione) } : {}),
  };
}

/** Puts the values in the places "{name}", all at once: what a value holds is no place. */
export const fillForm = (page: string, values: Readonly<Record<string, string>>): string =>
  page.replace(/\{(\w+)\}/g, (place, name: string) => (Object.hasOwn(values, name) ? values[name]! : place));
