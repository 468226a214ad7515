import { expect, test } from 'vitest';
import { end, move, type Pull } from './pull.ts';

const offsets = { revealOffset: 20, refreshOffset: 60 };

/** Letters for how the list moves: "p" pulled, "r" returning, "-" neither; a number alone for data that have come. */
function run(steps: string, hasRows = true): string {
  let pull: Pull = 'hidden';
  return steps
    .split(' ')
    .map((step) => {
      const y = Number.parseFloat(step);
      const way = step.replace(/^-?[\d.]+/, '');
      const isReturning = way === 'r';
      // A list that goes back by itself still tells the way of the last pull.
      const isPulled = way === 'p' || isReturning;
      pull = way ? move(pull, { y, isPulled, isReturning, hasRows, ...offsets }) : end(pull, y);
      return pull;
    })
    .join(' ');
}

test.each([
  ['a pull to the end', '10p 30p 70p 90p 70r 10r 0r', 'hidden shown refreshing refreshing refreshing refreshing refreshing'], // prettier-ignore
  ['one that is let go too early', '40p 30r 20r 15r', 'shown shown shown hidden'],
  ['the very edges', '20p 60p', 'hidden shown'],
  ['data that come when the list is back', '70p 0', 'refreshing hidden'],
  ['data that come under the finger', '70p 35 30r 19r', 'refreshing hidingOnReturn hidingOnReturn hidden'],
  ['a finger that brings the list back itself', '70p 35 10- 0-', 'refreshing hidingOnReturn hidingOnReturn hidden'], // prettier-ignore
])('%s', (_, steps, expected) => {
  expect(run(steps)).toBe(expected);
});

test('without rows the header need not wait for the way back', () => {
  expect(run('70p 35 10-', false)).toBe('refreshing hidingOnReturn hidden');
});
