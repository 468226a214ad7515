import { expect, test } from 'vitest';
import { webAddress } from './web-address.ts';

test.each([
  [' https://example.org/a?b=1 ', 'https://example.org/a?b=1'],
  ['HTTP://example.org', 'HTTP://example.org'],
  ['javascript:alert(1)//https://example.org', undefined],
  ['data:text/html,<p>', undefined],
  ['tel:123', undefined],
  [' ', undefined],
  [null, undefined],
])('%j leads to %j', (text, address) => {
  expect(webAddress(text)).toBe(address);
});
