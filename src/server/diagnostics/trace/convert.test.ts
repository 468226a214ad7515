import moment from 'moment-timezone';
import { expect, test } from 'vitest';
import { convertDeep, convertValue, parameterOf } from './convert.ts';

const long = 'x'.repeat(256);
const time = new Date(0);
const round: Record<string, unknown> = { a: 1 };
round['self'] = round;
const roundList: unknown[] = [];
roundList.push(roundList);
const hostile = {
  get broken(): never {
    throw new Error('no');
  },
  getter: 1,
};
const described = { getDebugInfo: (level: number) => ({ level }) };

test.each<[string, unknown, unknown]>([
  ['a long text', long, `${long.slice(1)}...`],
  ['a missing value', undefined, 'undefined'],
  ['a list', [1, null, [2]], [1, null, 'Array(1)']],
  ['a time of the date library', moment(0), time],
  ['bytes', new Uint8Array(3), 'ArrayBuffer(3)'],
  ['a record', { a: 1 }, '{...}'],
  ['a number without JSON form', 5n, '5'],
  ['what describes itself', described, { level: 0 }],
])('a parameter shows the outline of %s', (_, value, copy) => {
  expect(convertValue(value)).toEqual(copy);
});

test.each<[string, unknown, unknown]>([
  ['long texts', [long], [long]],
  ['records', { a: { b: { c: [1, {}] } } }, { a: { b: { c: [1, '{...}'] } } }],
  ['a record in itself', round, { a: 1, self: '[Circular reference]' }],
  ['a list in itself', roundList, ['[Circular reference]']],
  ['a value that fails', hostile, { broken: '[Unreadable: no]', getter: 1 }],
  ['an error', [Object.assign(new Error('e'), { stack: 's' })], [{ message: 'e', stack: 's' }]],
  ['functions', { f: () => {} }, { f: 'function' }],
])('a console line keeps %s', (_, value, copy) => {
  expect(convertDeep(value)).toEqual(copy);
});

test('a copy is a copy, and a huge value costs no more than a large one', () => {
  const copy = convertDeep(time) as Date;
  expect(copy).not.toBe(time);
  let tree: object = {};
  for (let i = 0; i < 60; i++) tree = { left: tree, right: tree };
  expect(JSON.stringify(convertDeep(tree)).length).toBeLessThan(1_000_000);
});

test('a parameter is a value, the beginning of a list, or the properties of an object', () => {
  const numbers = Array.from({ length: 12 }, (_, i) => i);
  expect(parameterOf('n', numbers, false)).toEqual({
    _n: 'n',
    _l: 12,
    ...Object.fromEntries(numbers.slice(0, 10).map((i) => [`i${i}`, i])),
  });
  expect(parameterOf('n', { a: long, b: {} }, true)).toEqual({
    _n: 'n',
    a: `${long.slice(1)}...`,
    b: '{...}',
  });
  expect(parameterOf('n', long, true)).toEqual({ _n: 'n', _v: long });
  expect(parameterOf('n', time, true)).toEqual({ _n: 'n', _v: time });
});
