import { expect, test } from 'vitest';
import { placeBelow } from './place.ts';

const area = { width: 800, height: 600 };
const field = (top: number, left: number, width = 100) => ({
  top,
  left,
  bottom: top + 40,
  right: left + width,
});

test.each([
  [
    'below its middle',
    field(100, 300),
    { top: 150, left: 250, arrowTop: 140, arrowLeft: 340, isAbove: false },
  ],
  ['above it', field(400, 300), { top: 130, left: 250, arrowTop: 390, arrowLeft: 340, isAbove: true }],
  ['off the right edge', field(100, 700), { left: 585 }],
  ['off the left edge', field(100, 0), { left: 0 }],
])('the box stands %s', (_, box, place) => {
  expect(placeBelow(box, 200, area, 15)).toMatchObject(place);
});
