import { expect, test } from 'vitest';
import { fillForm, formValues } from './form-values.ts';

const page =
  'b {color: red} {cognomeNome}|{provRes}|{annoIscrizione}|{annoIscrizione}|{dataNascita}|{dataIscrizione}|' +
  '{cognomeNomeGenitore}|{cognomeNomeConsenso}|{luogoNascitaGenitore}|{dataNascitaGenitore}';
const adult = {
  ...{ Cognome: 'Rossi', Nome: '<i>Ada</i>', ProvinciaResidenza: '{tel}', AnnoIscrizione: 2024 },
  ...{ DataNascita: new Date('1990-02-03'), DataCompilazione: new Date('2024-01-05') },
};
const minor = { ...adult, CognomeNomeGenitore: 'Rossi Eva', LuogoNascitaGenitore: '' };
const name = 'Rossi &lt;i&gt;Ada&lt;/i&gt;';

test.each([
  ['application', adult, `${name}|{tel}|2024|2024|1990-02-03|2024-01-05|&nbsp|&nbsp|&nbsp|&nbsp`],
  [
    'release',
    minor,
    `${name}|{tel}|2024/2025|2024/2025|1990-02-03|{dataIscrizione}|Rossi Eva|${name}|&nbsp|&nbsp`,
  ],
] as const)('the form "%s"', (form, application, filled) => {
  const values = formValues(form, application, (date) => date.toISOString().slice(0, 10));
  expect(fillForm(page, values)).toBe(`b {color: red} ${filled}`);
});
