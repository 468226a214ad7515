import { expect, test } from 'vitest';
import { failureText } from './failure-text.ts';

test.each([
  [new Error('The disk is full'), 'The disk is full'],
  [new TypeError('fetch failed', { cause: new Error('connect ECONNREFUSED') }), 'connect ECONNREFUSED'],
  [Object.assign(new AggregateError([]), { code: 'ECONNREFUSED' }), 'ECONNREFUSED'],
  [new RangeError(), 'RangeError'],
  ['no network', 'no network'],
  [undefined, 'undefined'],
  [Object.create(null), 'object'],
])('%o says %s', (thrown, text) => expect(failureText(thrown)).toBe(text));
