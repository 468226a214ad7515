/*
 * Checks how a setting for the small picture becomes margins in percent and, for the shell, areas
 * in pixels.
 */
import { expect, test } from 'vitest';
import { marginsOf, readPlace, shellAreas, usualPlace } from './local-picture.ts';

test.each([
  [
    { width: '20%', position: 'left top' },
    { left: 0, top: 0 },
  ],
  [{ width: '20%' }, { left: 80, top: 60 }],
  [{ position: 'center center' }, { left: 37.5, top: 28.125 }],
  [{}, { left: 75, top: 56.25 }],
])('the small picture with %j', (settings, margins) => {
  expect(marginsOf(readPlace(settings, usualPlace))).toEqual(margins);
});

test('the shell gets a square in the corner of the large picture', () => {
  // The large picture is 400 by 300, so 30% gives a side of 120, and the bottom corner starts at
  // 10 + 300 - 120 = 190.
  const box = { top: 10, left: 5, bottom: 310, right: 405 };
  const place = readPlace({ width: '30%', position: 'left bottom' }, usualPlace);
  expect(shellAreas(box, place)).toEqual({
    remote: { t: 10, l: 5, w: 400, h: 300 },
    local: { w: 120, h: 120, t: 190, l: 5 },
  });
});
