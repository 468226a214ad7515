/*
 * Checks the markup of the spinners as plain strings, reading single style values back out of it.
 * No document is needed for that.
 */
import { expect, test } from 'vitest';
import { Ion } from './platform.ts';
import { createSpinner, spinnerMarkup } from './spinner-shapes.ts';

/**
 * Needs a colon after the name, so the SVG attribute transform="translate(32,32)" is not taken for
 * a style.
 */
const stylesOf = (markup: string, entry: string): string[] =>
  [...markup.matchAll(new RegExp(`${entry}: ([^;]*);`, 'g'))].map(([, value]) => value!);

test('the twelve lines of "ios" follow one another round the circle', () => {
  const markup = spinnerMarkup('ios');
  // The first line starts at 180 degrees; the seventh has 180 + 30 * 6 = 360, which wraps to 0.
  expect(stylesOf(markup, 'transform').map((text) => Number(/\d+/.exec(text)))).toEqual([
    180, 210, 240, 270, 300, 330, 0, 30, 60, 90, 120, 150,
  ]);
  expect(stylesOf(markup, 'animation-delay').slice(0, 2)).toEqual(['-1000ms', '-916.667ms']);
  expect(stylesOf(markup, 'animation-delay').at(-1)).toBe('-83.3333ms');
});

// The delays of "dots" stay at steps of 110 ms whatever the duration, while those of "circles" are
// shares of it.
test.each<[string, number | undefined, left: string[], delays: string[], duration: string]>([
  ['dots', 1500, ['9px', '0px', '-9px'], ['0ms', '-110ms', '-220ms'], '1500ms'],
  ['crescent', undefined, [], [], '750ms'],
  ['circles', undefined, ['9px', '6.36396px', '0px'], ['-1000ms', '-875ms', '-750ms'], '1000ms'],
])('%s', (type, duration, left, delays, time) => {
  const markup = spinnerMarkup(type, duration);
  expect(stylesOf(markup, 'left').slice(0, 3)).toEqual(left);
  expect(stylesOf(markup, 'animation-delay').slice(0, 3)).toEqual(delays);
  expect(stylesOf(markup, 'animation-duration')[0]).toBe(time);
});

// Every plain object inherits a "constructor", so a simple lookup would find something here.
test('an unknown type draws nothing', () => expect(spinnerMarkup('constructor')).toBe(''));

test("the family's own spinner is one turning arc on md", () => {
  Ion.platform = 'md';
  expect(createSpinner()).toBe(
    '<ion-spinner class="spinner-crescent"><svg viewBox="0 0 64 64" style="animation-duration: 750ms;">' +
      '<circle transform="translate(32,32)" r="26"></circle></svg></ion-spinner>',
  );
});
