import { expect, test } from 'vitest';
import { hexOf, ofRgb, ofTone, readColour, rgbOf } from './colour.ts';

test.each([
  ['#0f8', '#00FF88', 'rgb(0,255,136)'],
  ['#12345', undefined, undefined],
  ['#ggg', '#000000', 'rgb(0,0,0)'],
  ['rgb(300,0,0)', '#000000', 'rgb(0,0,0)'],
  ['rgb(10,20)', '#000000', 'rgb(0,0,0)'],
  ['rgba(10,20,30,0.5)', '#0A141E', 'rgba(10,20,30,0.5)'],
  ['red', '#FF0000', 'rgb(255,0,0)'],
  ['nothing', undefined, undefined],
])('%s is %s', (text, hex, rgb) => {
  const read = readColour(text, (name) => name === 'red' && '#ff0000');
  const colour = read && ofRgb(read.rgb, read.a);
  expect([colour && hexOf(colour), colour && rgbOf(colour)]).toEqual([hex, rgb]);
});

test.each([
  [[193, 66, 66], 'HSV', [0, 66, 76]],
  [[193, 66, 66], 'HSL', [0, 51, 51]],
  [[0, 255, 136], 'HSV', [152, 100, 100]],
  [[30, 60, 200], 'HSL', [229, 74, 45]],
] as const)('%o has in %s the tone %o, and back', (rgb, format, [hue, saturation, third]) => {
  const colour = ofRgb(rgb, 1, format);
  expect(colour).toMatchObject({ hue, saturation, [format === 'HSV' ? 'value' : 'lightness']: third });
  const { r, g, b } = ofTone(hue, saturation, third, colour);
  [r, g, b].forEach((byte, at) => expect(Math.abs(byte - rgb[at]!)).toBeLessThan(4));
});
