import { Ion } from './platform.ts';

/** How the kinds of spinner are drawn: small drawings above one another, which the style sheet moves in turn. */

export type SpinnerType = 'ios' | 'ios-small' | 'bubbles' | 'circles' | 'crescent' | 'dots';

/** One drawing: a line between two heights or a circle, and where it stands. */
export interface SpinnerItem {
  y1?: number;
  y2?: number;
  r?: number;
  style: { transform?: string; left?: string; top?: string; animationDelay?: string };
}

export interface SpinnerShape {
  /** Milliseconds of one turn. */
  dur: number;
  lines?: number;
  circles?: number;
  /** The drawing with that index, of so many. */
  fn: (duration: number, index: number, count: number) => SpinnerItem;
}

const short = (value: number): number => Number(value.toPrecision(6));
/** A delay below zero: the drawing is in motion from the start. */
const inTurn = (duration: number, index: number, count: number): string =>
  `${short(-(duration - (duration * index) / count))}ms`;

const spoke =
  (y1: number, y2: number): SpinnerShape['fn'] =>
  (duration, index, count) => ({
    y1,
    y2,
    style: {
      transform: `rotate(${(180 + 30 * index) % 360}deg)`,
      animationDelay: inTurn(duration, index, count),
    },
  });

const inRing: SpinnerShape['fn'] = (duration, index, count) => {
  const angle = (2 * Math.PI * index) / count;
  const [left, top] = [Math.cos(angle), Math.sin(angle)].map(
    (part) => `${short(Number((9 * part).toFixed(5)))}px`,
  );
  return { r: 5, style: { left: left!, top: top!, animationDelay: inTurn(duration, index, count) } };
};

export const spinners: Readonly<Record<SpinnerType, SpinnerShape>> = {
  ios: { dur: 1000, lines: 12, fn: spoke(17, 29) },
  'ios-small': { dur: 1000, lines: 12, fn: spoke(12, 20) },
  bubbles: { dur: 1000, circles: 9, fn: inRing },
  circles: { dur: 1000, circles: 8, fn: inRing },
  crescent: { dur: 750, circles: 1, fn: () => ({ r: 26, style: {} }) },
  dots: {
    dur: 750,
    circles: 3,
    fn: (_, index) => ({ r: 6, style: { left: `${9 - 9 * index}px`, animationDelay: `${-110 * index}ms` } }),
  },
};

const properties = {
  transform: 'transform',
  left: 'left',
  top: 'top',
  animationDelay: 'animation-delay',
} as const;

/** The markup of all drawings of a type; nothing for a type that does not exist. */
export function spinnerMarkup(type: string, duration?: number): string {
  if (!Object.hasOwn(spinners, type)) return '';
  const { dur, lines, circles, fn } = spinners[type as SpinnerType];
  const time = Number(duration) || dur;
  const count = lines ?? circles ?? 0;
  const drawings = Array.from({ length: count }, (_, index) => {
    const { y1, y2, r, style } = fn(time, index, count);
    const entries = Object.entries(properties) as [keyof typeof properties, string][];
    const css = entries
      .map(([name, property]) => (style[name] ? `${property}: ${style[name]}; ` : ''))
      .join('');
    const shape = lines
      ? `<line transform="translate(32,32)" y1="${y1}" y2="${y2}"></line>`
      : `<circle transform="translate(32,32)" r="${r}"></circle>`;
    return `<svg viewBox="0 0 64 64" style="${css}animation-duration: ${time}ms;">${shape}</svg>`;
  });
  return drawings.join('');
}

/** The markup of the platform's own spinner. */
export function createSpinner(): string {
  const type = Ion.platform === 'md' ? 'crescent' : 'ios';
  return `<ion-spinner class="spinner-${type}">${spinnerMarkup(type)}</ion-spinner>`;
}
