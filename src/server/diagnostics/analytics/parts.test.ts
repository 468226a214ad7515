/*
 * Checks the pure steps of analytics with tables of inputs and outcomes: how collected entries are
 * divided between a file and memory, how a stack is shortened, and which queries are refused in
 * which words. None of it touches a disk or a server.
 */
import { describe, expect, test } from 'vitest';
import { faultOf, type Query } from './commands.ts';
import { merge } from './files.ts';
import { shortStack } from './stack.ts';
import type { SessionStats } from './types.ts';

/**
 * Plain numbers can stand for entries because merge only counts and copies them; the cast hides
 * that from the compiler.
 */
const entries = (events: number, exceptions: number): SessionStats =>
  ({ sessionId: 's', events: Array(events).fill(1), exceptions: Array(exceptions).fill(2) }) as never;

// Pairs are [events, exceptions]. With 480 in the file 20 places are left: all 15 events go in
// first, then 5 of the 15 exceptions, and isFull tells that the other 10 wait.
test.each<[string, [number, number], [number, number], object | undefined]>([
  ['nothing at all', [0, 0], [0, 0], undefined],
  ['nothing new', [3, 0], [0, 0], { file: [3, 0], taken: [0, 0], isFull: false }],
  ['some', [3, 1], [2, 1], { file: [5, 2], taken: [2, 1], isFull: false }],
  ['more than fits', [480, 0], [15, 15], { file: [495, 5], taken: [15, 5], isFull: true }],
  ['more than a file', [0, 0], [600, 1], { file: [500, 0], taken: [500, 0], isFull: true }],
])('a file takes %s', (_, before, collected, outcome) => {
  const merged = merge(entries(...before), entries(...collected));
  const { content, taken, isFull } = merged ?? {};
  const file = [content?.events.length, content?.exceptions.length];
  expect(merged && { file, taken: [taken!.events, taken!.exceptions], isFull }).toEqual(outcome);
});

test.each([
  [
    'Error: e\n    at save (/srv/dist/app.js:1:2)\n    at https://x/y/page.mjs:3:4',
    'app.js:1:2\npage.mjs:3:4\n',
  ],
  ['Error: nowhere', 'Error: nowhere'],
  [undefined, ''],
])('the stack %j', (stack, short) => {
  expect(shortStack(stack)).toBe(short);
});

describe('a query', () => {
  // A complete filter, of which the rows spoil one property each; a to of 0 counts as missing.
  const filter = { apps: 'a', from: 1, to: 2, compareWith: { build: 'b' } };
  test.each<[Partial<Query> | undefined, string | undefined]>([
    [undefined, 'missing category property'],
    [{ category: 'apps' }, undefined],
    [{ category: 'users' }, 'no filter set'],
    [{ category: 'users', filter: { ...filter, to: 0 } }, 'missing to property in filter'],
    [
      { category: 'users', filter: { ...filter, compareWith: { from: 1 } } },
      'bad compareWith property in filter',
    ],
    [{ category: 'users', filter }, undefined],
  ])('%j', (query, fault) => {
    expect(faultOf(query)).toBe(fault && `Cannot execute query: ${fault}`);
  });
});
