import { expect, test } from 'vitest';
import { repairNumber } from './number-repair.ts';

/** Step, what the field shows, what it should show; nothing while the user is still typing. */
test.each<[string, string, string | undefined, { min?: string; max?: string }?]>([
  ['', '1.', undefined],
  ['1', '1.70', undefined],
  ['1', '1.700', '1700'],
  ['10', '1,234.567', '1234567'],
  ['0.01', '1.', undefined],
  ['0.01', '1.234', '1.23'],
  ['0.01', '1,5', '1.5'],
  ['0.01', '1.2.3', '1.23'],
  ['0.5', '1.3', '1.0'],
  ['0.5', '-1.3', '-1.0'],
  ['0.5', '2.5', '2.5'],
  ['0.1', '0.3', '0.3'],
  ['0.25', '1.23', '1.0'],
  ['any', '1.234e', '1.234'],
  ['1', '--5', '-5'],
  ['1', '5-3', '53'],
  ['1', '5-', undefined],
  ['1', 'e', ''],
  ['1', '1', '5', { min: '5' }],
  ['1', '99', '50', { max: '50' }],
  ['0.5', '0.8', '0.6', { min: '0.6' }],
])('with a step of "%s", %s becomes %s', (step, text, repaired, { min = '', max = '' } = {}) => {
  expect(repairNumber(text, { step, min, max })).toBe(repaired);
});

/** The same once the user has left the field: nothing more can follow. */
test.each([
  ['', '12.', '12'],
  ['1', '12.5', '12'],
  ['1', '.30', '30'], // "ca. 30"
  ['1', '300-', '300'],
  ['0.01', '1.700,50', '1700.50'],
  ['0.01', '1.700', '1.70'],
])('with a step of "%s", %s becomes %s in the end', (step, text, repaired) => {
  expect(repairNumber(text, { step, min: '', max: '' }, true)).toBe(repaired);
});
