import { expect, test } from 'vitest';
import { pressKey } from './keypad-text.ts';

test.each<
  [before: string, keys: string, after: string, limits?: { min?: string; max?: string; step?: string }]
>([
  ['', '5±', '-5'],
  ['-5', '±', '5'],
  ['12', 'CCC', ''],
  ['', '05', '5'],
  ['', '0.5.', '.5'],
  ['', '+', '0'],
  ['1', '+', '1.5', { step: '0.5' }],
  ['0.7', '+', '.8', { step: '0.1' }],
  ['1.25', '-', '1.15', { step: '0.1' }],
  ['5', '±', '0', { min: '0' }],
  ['4', '9', '12', { max: '12' }],
  ['7', 'C', '', { min: '5' }],
  ['', '±', '-', { min: '5' }],
])('"%s" and %s make "%s"', (before, keys, after, limits) => {
  const all = { min: '', max: '', step: '', ...limits };
  expect(keys.split('').reduce((text, key) => pressKey(text, key, all), before)).toBe(after);
});
