import { expect, test } from 'vitest';
import { formatAmount } from './amounts.ts';
import { bookingTotal } from './booking-total.ts';

test.each([
  [null, '0.00'],
  [Number.NaN, '0.00'],
  [999, '999.00'],
  [1000, '1.000.00'],
  [1234567.891, '1.234.567.89'],
  [-1234.5, '-1.234.50'],
  [0.125, '0.13'],
  [-0.125, '-0.13'],
  [1.005, '1.00'],
])('the amount %d is shown as %s', (amount, text) => {
  expect(formatAmount(amount)).toBe(text);
});

test.each([
  [3, 0.1, 0.3],
  [5, 0.125, 0.63],
  [1, 2.675, 2.68],
  [1, 1.005, 1],
  [3, 1.005, 3.01],
  [3, 8.35, 25.05],
  [-5, 0.125, -0.62],
  [2, null, 0],
])('%d pieces at %d cost %d', (pieces, price, total) => {
  expect(bookingTotal(pieces, price)).toBe(total);
});
