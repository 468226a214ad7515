/*
 * Checks the arithmetic of the row's way without a browser, and that a slide from another client
 * is cut down to its places.
 */
import { expect, test } from 'vitest';
import { isLeftSwipe, offsetAt, opensMenu, readSlide, slide, staysOpen } from './swipe-slide.ts';

/** Px that the finger has moved; where the row stands over commands of 100 px, and whether they stay uncovered. */
test.each([
  [20, 0, false],
  [0, 0, false],
  [-40, -40, false],
  [-50, -50, true],
  [-100, -100, true],
  [-160, -130, true],
])('after %i px the row stands at %i px, and stays open: %s', (deltaX, offset, open) => {
  // Over 100 px, -50 is exactly half and stays open, while -160 gives (-160 - 100) / 2 = -130.
  expect([offsetAt(deltaX, 100), staysOpen(deltaX, 100)]).toEqual([offset, open]);
});

// Half of no width is 0, which any move to the left would reach.
test('without commands nothing stays open', () => {
  expect(staysOpen(-50, 0)).toBe(false);
});

// Direction doesn't matter for opening, only for a swipe; 15 px downwards rules out opening alone.
test.each([
  [-12, 3, true, true],
  [12, 3, true, false],
  [-30, 15, false, true],
  [-5, 9, false, false],
])('a move of %i, %i px opens the menu: %s, and may be a swipe: %s', (deltaX, deltaY, opens, swipes) => {
  expect([opensMenu({ deltaX, deltaY }), isLeftSwipe({ deltaX, deltaY })]).toEqual([opens, swipes]);
});

const evil = { innerHTML: '<img src=x onerror=alert(1)>' };

test.each<[string, unknown, unknown]>([
  ['a slide', { ...slide(-20, -100), start: -20, end: -100 }, slide(-20, -100)],
  ['one from wherever the row stands', slide(undefined, 0), slide(-70, 0)],
  ['other properties', { ...slide(0, -5), startingState: evil, finalState: evil }, slide(0, -5)],
  ['other styles', { segments: [{ to: { style_transform: 'rotate(3deg)' } }] }, undefined],
  ['nothing', undefined, undefined],
])('of %s, only the places are read', (_, content, animation) => {
  // The -70 stands in when the slide has no start; an unreadable end gives no animation.
  expect(readSlide(content, -70)).toEqual(animation);
});
