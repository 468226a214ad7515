/** What the theme of an app makes of the stock colours of the mobile family. */

export type ThemeColor = 'primary' | 'secondary' | 'danger' | 'light' | 'dark' | 'bright' | 'vibrant';

interface Stock {
  hex: string;
  /** The colour and its three shades, as pages write them. */
  texts: readonly [base: string, shade1: string, shade2: string, shade3: string];
  /** 1 for shades that are lighter than the colour, -1 for darker ones. */
  towards: 1 | -1;
  /** The page may name the colour instead. */
  name?: string;
}

export const stock: Readonly<Record<ThemeColor, Stock>> = {
  primary: {
    hex: '#387EF5',
    texts: ['rgb(56, 126, 245)', 'rgb(53, 120, 233)', 'rgb(52, 116, 225)', 'rgb(12, 96, 238)'],
    towards: -1,
  },
  secondary: {
    hex: '#32DB64',
    texts: ['rgb(50, 219, 100)', 'rgb(48, 208, 95)', 'rgb(46, 201, 92)', 'rgb(33, 185, 78)'],
    towards: -1,
  },
  danger: {
    hex: '#F53D3D',
    texts: ['rgb(245, 61, 61)', 'rgb(233, 58, 58)', 'rgb(225, 56, 56)', 'rgb(243, 13, 13)'],
    towards: -1,
  },
  light: {
    hex: '#F4F4F4',
    texts: ['rgb(244, 244, 244)', 'rgb(232, 232, 232)', 'rgb(224, 224, 224)', 'rgb(219, 219, 219)'],
    towards: -1,
  },
  dark: {
    hex: '#222222',
    texts: ['rgb(34, 34, 34)', 'rgb(45, 45, 45)', 'rgb(52, 52, 52)', 'rgb(9, 9, 9)'],
    towards: 1,
  },
  bright: {
    hex: '#FFC125',
    texts: ['rgb(255, 193, 37)', 'rgb(242, 183, 35)', 'rgb(235, 178, 34)', 'rgb(241, 172, 0)'],
    towards: -1,
  },
  vibrant: {
    hex: '#663399',
    texts: ['rgb(102, 51, 153)', 'rgb(110, 61, 158)', 'rgb(114, 67, 161)', 'rgb(77, 38, 115)'],
    towards: 1,
    name: 'rebeccapurple',
  },
};

const amounts = [0.05, 0.1, 0.2];

/** Moves a colour, "#rrggbb" or "rgb(r, g, b)", a part of the way to black (below 0) or to white. */
export function shadeRGBColor(color: string, percent: number): string {
  const target = percent < 0 ? 0 : 255;
  const shaded = channelsOf(color).map(
    (channel) => channel + Math.round((target - channel) * Math.abs(percent)),
  );
  return color.startsWith('#') ? hexOf(shaded) : `rgb(${shaded.join(',')})`;
}
const channelsOf = (color: string): number[] =>
  color.startsWith('#')
    ? [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16))
    : color.slice(4).split(',').map(Number.parseFloat);
const hexOf = (channels: number[]): string =>
  `#${channels.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;

/** A colour whose lightness is a quarter higher, in the same hue: for what lies below its widget. */
export function softened(color: string): string {
  const channels = channelsOf(color).map((channel) => channel / 255);
  const [low, high] = [Math.min(...channels), Math.max(...channels)];
  const lightness = (low + high) / 2;
  const raised = Math.min(lightness + 0.25, 1);
  // How far the channels may lie apart at a lightness: saturation is that part of it.
  const room = (at: number): number => 1 - Math.abs(2 * at - 1);
  const spread = room(lightness) && room(raised) / room(lightness);
  return hexOf(channels.map((channel) => Math.round((raised + (channel - lightness) * spread) * 255)));
}

/** Stock texts and what takes their place. Colours that the theme leaves as they are do not occur. */
export function colorMap(theme: Readonly<Record<string, unknown>>): Map<string, string> {
  const map = new Map<string, string>();
  for (const [field, { hex, texts, towards, name }] of Object.entries(stock)) {
    const color = theme[field] as string | undefined;
    const [base, ...shades] = texts;
    if (!color || [hex, base, name].includes(color)) continue;
    map.set(base, color);
    if (name) map.set(name, color);
    shades.forEach((text, place) => map.set(text, shadeRGBColor(color, towards * amounts[place]!)));
  }
  return map;
}

/** The colours under the names by which the family's sheets ask for them: the theme's, or the stock ones. */
export function namedColors(theme: Readonly<Record<string, unknown>> = {}): string {
  const map = colorMap(theme);
  return Object.entries(stock)
    .flatMap(([name, { hex, texts }]) => [
      ...texts.map((text, shade) => `--ion-${name}${shade ? `-${shade}` : ''}: ${map.get(text) ?? text};`),
      `--ion-${name}-soft: ${softened(map.get(texts[0]) ?? hex)};`,
    ])
    .join('');
}

/** Makes the function that replaces the colours in a text, each once: none becomes another's stock colour. */
export function recolor(map: ReadonlyMap<string, string>): (text: string) => string {
  const escaped = [...map.keys()].map((text) => text.replace(/[()]/g, '\\$&'));
  const pattern = new RegExp(escaped.join('|'), 'g');
  return (text) => text.replace(pattern, (found) => map.get(found)!);
}
