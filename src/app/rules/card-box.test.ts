import { expect, test } from 'vitest';
import { cardBox } from './card-box.ts';

const member = { Cognome: 'D<b>', Nome: 'Ada' };

test.each([
  ['nobody has applied', null, { valid: false, year: '', unpaid: true }, /^Benvenuti/],
  ['not signed, paid', { Stato: 'A', Pagato: true }, { valid: false, year: '', unpaid: false }, /^Grazie/],
  [
    'signed, not paid',
    { Stato: 'F', Pagato: null },
    { valid: true, year: '2026', unpaid: true },
    /^D&lt;b&gt; Ada$/,
  ],
] as const)('the card when %s', (_, application, card, text) => {
  const shown = cardBox(application as never, member, 2026);
  expect(shown).toMatchObject(card);
  expect(shown!.text).toMatch(text);
});

test('an application in another state leaves the card as it is', () => {
  expect(cardBox({ Stato: 'X', Pagato: true } as never, member, 2026)).toBeUndefined();
});
