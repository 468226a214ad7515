import { expect, test } from 'vitest';
import { passwordText, readCredential } from './credential.ts';
import { fillTemplate } from './fill-template.ts';
import { refusalOf, refused } from './refusals.ts';

const salt = `${'s'.repeat(22)}==`;
const hash = `${'h'.repeat(43)}=`;

test.each([
  [`${salt}:${hash}`, { kind: 'hashed', salt, hash }],
  [`${salt}:${hash}x`, { kind: 'clear', text: `${salt}:${hash}x` }],
  [`${salt};${hash}`, { kind: 'clear', text: `${salt};${hash}` }],
  ['', { kind: 'clear', text: '' }],
])('the stored credential %j', (stored, credential) => {
  expect(readCredential(stored)).toEqual(credential);
});

test.each([
  ['§§§§§§§§', ''],
  ['abc§§', 'abc'],
  [null, ''],
])('of the typed password %j counts %j', (typed, text) => {
  expect(passwordText(typed)).toBe(text);
});

test.each([
  ['%%a%% e %%b%%, %%a%%', { '%%a%%': '%%b%%', '%%b%%': 'x' }, '%%b%% e x, %%b%%'],
  ['<p>@@a@@</p>', { '@@a@@': "$& $1 a < b & 'c' <3" }, "<p>$& $1 a < b & 'c' <3</p>"],
  [
    '<p>@@a@@</p>',
    { '@@a@@': '<a href="x">R&D &lt;</a>' },
    '<p>&lt;a href="x"&gt;R&amp;D &amp;lt;&lt;/a&gt;</p>',
  ],
  ['{nome} {nome.x}', { '{nome}': null, '{nome.x}': 2 }, ' 2'],
  ['@@a@@', {}, '@@a@@'],
])('the template %j', (template, values, filled) => {
  expect(fillTemplate(template, Object.keys(values), Object.values(values))).toBe(filled);
});

test.each([
  ['Tempo scaduto per le prenotazioni', 'tooLate'],
  ['Tempo scaduto per le prenotazioni al terzo tempo: 12/03/2024 18:30', 'tooLateForMeal'],
  ['Disponibilità non sufficiente', 'notEnough'],
  ['Disponibilità non sufficiente <script>', undefined],
  [refused, undefined],
  ['', undefined],
])('a document with the error %j is refused for the reason %s', (rowError, reason) => {
  expect(refusalOf({ rowError })).toBe(reason);
});
