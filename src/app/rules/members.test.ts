import { expect, test } from 'vitest';
import { boughtIn } from './bike.ts';
import { isEmail } from './email.ts';

test.each([
  ['ada.rossi-2@mail.example.org', true],
  ['ada@example.org ', false],
  ['luca+mtb@example.org', true],
  ['anna@rossi.studio', true],
  ['ada@example.o', false],
  ['ada@example', false],
  [null, false],
])('the e-mail address %j', (text, good) => expect(isEmail(text)).toBe(good));

test.each([
  [3, 2019, 'Marzo 2019'],
  [3, null, 'Marzo'],
  [null, 2019, ''],
  [13, 2019, ''],
])('a bike of month %j of %j', (Mese, Anno, text) => expect(boughtIn({ Mese, Anno })).toBe(text));
