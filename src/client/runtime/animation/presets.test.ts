import { expect, test } from 'vitest';
import * as presets from './presets.ts';

type Build = (definition: object, measured: unknown) => object | null;
const byName: Record<string, unknown> = { ...presets };

const place = { top: 10, left: 0, width: 80, height: 20, parentWidth: 300, parentHeight: 200 };
const inPlace = 'translate3d(0px, 0px ,0px)';
const definition = (given: object) => ({ trigger: 'enter', type: '', ...given });

test.each([
  ['slideIn', {}, place, { transform: ['translate3d(-80px, 0px, 0px)', inPlace] }],
  ['slideIn', { from: 'right' }, place, { transform: ['translate3d(300px, 0px, 0px)', inPlace] }],
  ['slideIn', { from: 'top' }, place, { transform: ['translate3d(0px, -30px, 0px)', inPlace] }],
  ['slideIn', { from: 'bottom' }, place, { transform: ['translate3d(0px, 190px, 0px)', inPlace] }],
  ['slideIn', { from: 'nowhere' }, place, { transform: [inPlace, inPlace] }],
  ['slideOut', { from: 'right' }, place, { transform: [inPlace, 'translate3d(300px, 0px, 0px)'] }],
  [
    'translate',
    { from: 'top', movelength: '40px' },
    0,
    { transform: ['translate3d(0px, 0px, 0px)', 'translate3d(0px, 40px, 0px)'] },
  ],
  ['fade', {}, 0, { opacity: [0, 1] }],
  ['fade', { from: 0.5, to: 0 }, 0, { opacity: [0.5, 0] }],
  ['zoom', {}, 0, { transform: ['scale(1,1) perspective(1px)', 'scale(1.2,1.2) perspective(1px)'] }],
  ['zoom', { axis: 'x' }, 0, { transform: ['scale(1,1) perspective(1px)', 'scale(1.2,1) perspective(1px)'] }],
  [
    'flip',
    { from: 0, to: '1turn', rotation: 'vertical', origin: 'top' },
    0,
    { transform: ['rotateY(0deg)', 'rotateY(1turn)'], transformOrigin: ['top', 'top'] },
  ],
  ['expand', { from: '0px', to: '50%', expanddirection: 'vertical' }, 200, { height: ['0px', '100px'] }],
  ['expand', {}, 90, { width: ['90px', '90px'] }],
  ['recolor', {}, 'red', { backgroundColor: ['#FFFFFF', 'red'] }],
  ['change', { property: 'color', from: 'red', to: 'blue' }, 0, { color: ['red', 'blue'] }],
] as const)('%s with %j', (name, given, measured, styles) => {
  const build = byName[name] as Build;
  const ends = (end: 0 | 1): object =>
    Object.fromEntries(Object.entries(styles).map(([style, values]) => [`style_${style}`, values[end]]));
  expect(build(definition(given), measured)).toEqual({
    repetitions: 1,
    segments: [{ from: ends(0), to: ends(1), easing: 'easeTo', duration: 250, delay: 0 }],
  });
});

test('change and custom build nothing without what they need', () => {
  expect(presets.change(definition({ property: 'opacity', from: 0, to: 1 }))).toBeNull();
  expect(presets.custom(definition({}))).toBeNull();
});
