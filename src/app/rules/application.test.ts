import { expect, test } from 'vitest';
import type { Iscrizione } from '../documents/iscrizione.ts';
import { applicationFaults } from './application.ts';

const limit = new Date('2008-05-11T00:00+02:00');
const later = new Date('2008-05-11T00:01+02:00');
const filled = {
  ...{ Cognome: 'Rossi', Nome: 'Ada', LuogoNascita: ' ', DataNascita: limit, CittaResidenza: 'Brezzalta' },
  ...{ ProvinciaResidenza: 'BG', ViaResidenza: 'Via dei Larici', NumeroViaResidenza: '3', Telefono: '1' },
  ...{ Email: 'ada', CodiceFiscale: 'X'.repeat(16), Professione: 'Fabbro', Maggiorenne: true },
};
const guardian = {
  ...{ Maggiorenne: false, DataNascita: later, DataNascitaGenitore: limit },
  ...{ CognomeNomeGenitore: 'Rossi Eva', LuogoNascitaGenitore: 'Lodi' },
};
const empty = { CodiceFiscale: '', Maggiorenne: false };

test.each<[string, Partial<Iscrizione>, string[]]>([
  ['an adult', filled, []],
  ['a minor', { ...filled, ...guardian }, []],
  ['an adult of 17', { ...filled, DataNascita: later }, ['Sei maggiorenne? Controlla la data.']],
  ['a minor of 18', { ...filled, ...guardian, DataNascita: limit }, ['Sei minorenne? Controlla la data.']],
  ['blank names', { ...filled, Cognome: ' ', Nome: null! }, ["'Cognome'", "'Nome'"]],
  ['a short tax code', { ...filled, CodiceFiscale: 'X'.repeat(15) }, ['deve essere di 16 caratteri']],
  [
    'a minor without a guardian',
    {
      ...filled,
      ...guardian,
      CognomeNomeGenitore: ' ',
      LuogoNascitaGenitore: ' ',
      DataNascitaGenitore: null,
    },
    ['cognome e nome del genitore', 'luogo di nascita del genitore', 'data di nascita del genitore'],
  ],
  ['an empty form', empty, Array.from({ length: 15 }, () => '.')],
])('the form of %s', (_, application, messages) => {
  const faults = [...applicationFaults(application, limit).values()].filter(Boolean);
  expect(faults).toEqual(messages.map((message) => expect.stringContaining(message) as string));
});
