import { expect, test } from 'vitest';
import { entriesOf } from './index-entries.ts';

test.each<[unknown, string | number | undefined, string | number | undefined, string]>([
  ['XYZ', undefined, undefined, 'X Y Z'],
  [['#'], 'A', 'C', '# A B C'],
  [undefined, '8', '10', '8 9 10'],
  [undefined, 0, 2, '0 1 2'],
  [undefined, 'Z', 'A', ''],
  [undefined, '1', 'A', ''],
  [['a', 5], 'A', '', 'a 5'],
])('%j from %j to %j shows "%s"', (list, min, max, expected) => {
  expect(entriesOf(list, min, max).join(' ')).toBe(expected);
});
