import { expect, test } from 'vitest';
import { repairNumber } from './number-repair.ts';

/** Step, what the field shows, what it should show; nothing while the user is still typing. */
test.each<[string, string, string | undefined, { min?: string; max?: string }?]>([
  ['', '12.', '12'],
  ['1', '12.5', '12'],
  ['10', '12.', '12'],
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
