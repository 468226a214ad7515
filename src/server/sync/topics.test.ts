import { expect, test } from 'vitest';
import { topicsMatches } from './topics.ts';

test.each<[sender: unknown, receiver: unknown, matches: boolean]>([
  ['*', { club: 1 }, true],
  [['x'], '*', true],
  ['club', 'club', true],
  ['club', ['zone', 'club'], true],
  [['zone', 'club'], 'club', true],
  [{ club: 1 }, { club: 1, zone: 2 }, true],
  [{ club: 1, zone: 2 }, { club: 1 }, false],
  [{ club: 1 }, 'club', false],
  ['club', { club: 1 }, false],
  ['1', 1, false],
  [undefined, undefined, true],
  [{}, { zone: 2 }, true],
])('a message for %j reaches a session with %j: %s', (sender, receiver, matches) => {
  expect(topicsMatches(sender, receiver)).toBe(matches);
});
