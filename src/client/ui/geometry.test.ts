import { expect, test } from 'vitest';
import { placeBeside, placeWhisker, type Beside, type Box, type Side } from './geometry.ts';

const box = (left: number, top: number, width: number, height: number): Box => {
  return { left, top, right: left + width, bottom: top + height };
};
/** An app of 400 x 800 px, a popup of 100 x 200 and a whisker of 9. */
const around = (side: Side, reference: Box, more: Partial<Beside> = {}): Beside => ({
  side,
  reference,
  popup: { width: 100, height: 200 },
  area: { width: 400, height: 800 },
  windowHeight: 800,
  whisker: 9,
  offset: 0,
  ...more,
});
const middle = box(180, 380, 40, 40);

test.each<[string, Beside, [left: number, top: number, whisker: Side] | undefined]>([
  ['above', around('top', middle), [150, 171, 'bottom']],
  ['below', around('bottom', middle), [150, 429, 'top']],
  ['left', around('left', middle), [71, 300, 'right']],
  ['right', around('right', middle), [229, 300, 'left']],
  ['no room above', around('top', box(180, 100, 40, 40)), [150, 149, 'top']],
  ['no room below', around('bottom', box(180, 700, 40, 40)), [150, 491, 'bottom']],
  ['no room at the left', around('left', box(50, 380, 40, 40)), [99, 300, 'left']],
  ['no room at the right', around('right', box(350, 380, 40, 40)), [241, 300, 'right']],
  ['no room at all', around('top', box(180, 10, 40, 780)), undefined],
  [
    'the offset does not count for the room below',
    around('bottom', box(180, 551, 40, 40), { offset: 50 }),
    [150, 650, 'top'],
  ],
  ['a negative offset covers the reference', around('bottom', middle, { offset: -40 }), [150, 389, 'top']],
  ['kept inside at the left edge', around('bottom', box(0, 380, 40, 40)), [0, 429, 'top']],
  ['kept inside at the right edge', around('bottom', box(360, 380, 40, 40)), [300, 429, 'top']],
  [
    'nearly as wide as the app',
    around('bottom', box(300, 380, 40, 40), { popup: { width: 390, height: 200 } }),
    [0, 429, 'top'],
  ],
  ['at the left of something high up', around('left', box(180, 20, 40, 40)), [71, 20, 'right']],
  ['at the right of something high up', around('right', box(180, 20, 40, 40)), [229, 0, 'left']],
  ['beside something low down', around('right', box(180, 750, 40, 40)), [229, 590, 'left']],
])('%s', (_, wanted, expected) => {
  const place = placeBeside(wanted);
  expect(place && [place.left, place.top, place.whiskerSide]).toEqual(expected);
});

test.each<[Side, outer: [left: number, top: number], inner: [left: number, top: number]]>([
  ['top', [193.64, 423], [194.14, 426]],
  ['bottom', [193.64, 629], [194.14, 626]],
  ['left', [143, 393.64], [146, 394.14]],
  ['right', [249, 393.64], [246, 394.14]],
])('a whisker at the %s', (side, outer, inner) => {
  const borders = { top: 2, right: 2, bottom: 2, left: 2 };
  const place = placeWhisker(side, { reference: middle, popup: box(150, 430, 100, 200), borders }, 9, 0.5);
  const rounded = [place.wExtLeft, place.wExtTop, place.wIntLeft, place.wIntTop].map(
    (px) => Math.round(px * 100) / 100,
  );
  expect(rounded).toEqual([...outer, ...inner]);
});
