import type { RangeBounds } from '../../../shared/widgets/ion/controls.ts';

/** Values and places on the bar of a slider, and which of two knobs a drag moves. */

export interface Scale {
  min: number;
  max: number;
  step: number;
}

const clamp = (value: number, min: number, max: number): number => Math.min(Math.max(value, min), max);

/** The nearest value that a whole number of steps leads to, never beyond the last mark. */
function stepped(value: number, { min, max, step }: Scale): number {
  const last = Math.floor((max - min) / step);
  return min + clamp(Math.round((value - min) / step), 0, Math.max(last, 0)) * step;
}

/** @param ratio the place on the bar, from 0 to 1 */
export const ratioToValue = (ratio: number, scale: Scale): number =>
  stepped(Math.round(scale.min + (scale.max - scale.min) * ratio), scale);

/** Values beyond the ends are drawn at the ends. */
export function valueToRatio(value: number, scale: Scale): number {
  const { min, max } = scale;
  return max > min ? (stepped(clamp(value, min, max), scale) - min) / (max - min) : 0;
}

/** More marks than that would be no marks. */
const mostTicks = 500;

export function ticksOf({ min, max, step }: Scale): number[] {
  const count = Math.floor((max - min) / step) + 1;
  return count > 0 && count <= mostTicks
    ? Array.from({ length: count }, (_, place) => min + place * step)
    : [];
}

export type Knob = 'lower' | 'upper';

/**
 * The knob that a drag moves to a value: the one that it moves already, unless it would pass the other one. So the knobs
 * never cross.
 */
export function knobFor(value: number, { lower, upper }: RangeBounds, dragged?: Knob): Knob {
  const stays = dragged === 'lower' ? value <= upper : dragged === 'upper' && value >= lower;
  if (stays) return dragged!;
  return value < (lower + upper) / 2 ? 'lower' : 'upper';
}
