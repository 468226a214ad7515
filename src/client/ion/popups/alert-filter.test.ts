import { expect, test } from 'vitest';
import { filterLabels } from './alert-filter.ts';

test.each<[string, string[], shown: string[]]>([
  ['ro', ['Rome', 'Paris', 'Ferrol'], ['Rome']],
  ['par', ['Rome', 'Le Paris'], ['Le Paris']],
  ['ri', ['Rome', 'Paris'], ['Paris']],
  ['(x', ['Rome', 'Paris'], []],
  ['', ['Rome', 'Paris'], ['Rome', 'Paris']],
])('"%s" in %j', (text, labels, shown) => {
  const stay = filterLabels(labels, text);
  expect(labels.filter((_, place) => stay[place])).toEqual(shown);
});
