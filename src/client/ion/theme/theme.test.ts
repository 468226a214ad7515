import { expect, test } from 'vitest';
import { bulkCSSUpdateIOS } from './rules-ios.ts';
import { colorMap, recolor, shadeRGBColor } from './shades.ts';

test.each([
  ['rgb(50, 219, 100)', -0.05, 'rgb(48,208,95)'],
  ['#000000', 0.2, '#333333'],
  ['#ffffff', -0.1, '#e6e6e6'],
])('%s moved by %d', (color, percent, shade) => expect(shadeRGBColor(color, percent)).toBe(shade));

const club = {
  primary: '#e5550c',
  secondary: '#da9b34',
  danger: '#eb0028',
  light: '#F4F4F4',
  dark: '#1a1a18',
  bright: '#ffe811',
  vibrant: '#a7a9ab',
};

test('a theme replaces the colours that it changes, with all their shades', () => {
  const map = colorMap(club);
  expect(map.size).toBe(25);
  const inTheme = recolor(map);
  expect(
    inTheme('a: rgb(56, 126, 245); b: rgb(53, 120, 233); c: rgb(52, 116, 225); d: rgb(12, 96, 238)'),
  ).toBe('a: #e5550c; b: #da510b; c: #ce4d0b; d: #b7440a');
  expect(inTheme('rgb(9, 9, 9) rebeccapurple rgb(244, 244, 244)')).toBe('#484846 #a7a9ab rgb(244, 244, 244)');
  expect(colorMap({ primary: 'rgb(56, 126, 245)', danger: '#F53D3D', haptic: 'true' }).size).toBe(0);
});

test('a colour that is the stock one of another name stays as it is', () => {
  const inTheme = recolor(colorMap({ primary: 'rgb(245, 61, 61)', danger: '#000000' }));
  expect(inTheme('rgb(56, 126, 245) rgb(245, 61, 61)')).toBe('rgb(245, 61, 61) #000000');
});

test('the rules of the ios look stand colour by colour', () => {
  const rules = bulkCSSUpdateIOS();
  expect(rules).toHaveLength(278);
  const inTheme = recolor(colorMap({ primary: '#000000' }));
  expect(rules.filter((rule) => inTheme(rule) !== rule)).toHaveLength(62);
  const searchbars = rules.filter((rule) => rule.includes('searchbar') && /light|dark/.test(rule));
  expect(searchbars.map((rule) => rule.split('{')[1]!.trim())).toEqual([
    'color: rgb(244, 244, 244); }',
    'color: rgb(224, 224, 224); }',
    'color: rgb(56, 126, 245); }',
    'color: rgb(34, 34, 34); }',
    'color: rgb(52, 52, 52); }',
  ]);
});
