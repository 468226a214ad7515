import { expect, test } from 'vitest';
import { memoLook } from './memo-look.ts';

test.each([
  ['E', 'E', false, 'beer', 'color-bright', ''],
  ['E', 'G', true, 'bicycle', 'color-vibrant', ''],
  ['R', null, true, 'cash', 'color-vibrant', 'color-green'],
  ['P', null, false, 'thumbs-up', '', ''],
  ['?', null, true, 'thumbs-up', 'color-vibrant', ''],
] as const)('a memo of type %s about %s, read: %s', (Tipo, TipoDue, Letto, icon, gains, loses) => {
  expect(memoLook({ Tipo: Tipo as never, TipoDue, Letto })).toEqual({ icon, gains, loses });
});
