import type { PlayedAnimation } from '../../shared/wire/animation.ts';

/** How a row moves over the commands behind it: pure arithmetic in px, and what the session's other clients get to know. */

/** The way of a finger since it began to move. */
export interface Drag {
  deltaX: number;
  deltaY: number;
}

/** A drag that is more of a scroll opens nothing. */
export const opensMenu = ({ deltaX, deltaY }: Drag): boolean =>
  Math.abs(deltaY) <= 10 && Math.abs(deltaX) > Math.abs(deltaY);

/** Where the row stands under the finger: never to the right, and beyond the commands it follows at half speed. */
export function offsetAt(deltaX: number, width: number): number {
  if (deltaX >= 0) return 0;
  return deltaX < -width ? (deltaX - width) / 2 : deltaX;
}

/** Whether the commands stay uncovered when the finger lifts. */
export const staysOpen = (deltaX: number, width: number): boolean => width > 0 && -deltaX >= width / 2;

/** A quick swipe to the left, and no scroll. */
export const isLeftSwipe = ({ deltaX, deltaY }: Drag): boolean => -deltaX > Math.abs(deltaY);

/** A row's way to another place, as it travels to the other clients. Those that do not know the start begin where they are. */
export interface Slide extends PlayedAnimation {
  start?: number | null;
  end?: number;
  clid?: string;
  /** The row. */
  targetId?: string;
}

export const slideTime = 500;

const moveTo = (x: number): { style_transform: string } => ({
  style_transform: `translate3d(${x}px, 0px, 0px)`,
});

export function slide(from: number | undefined, to: number): PlayedAnimation {
  const start = from === undefined ? {} : { from: moveTo(from) };
  return { repetitions: 1, segments: [{ ...start, to: moveTo(to), duration: slideTime, easing: 'easeTo' }] };
}

/** Reads no more than the two places out of what another client has sent; `here` is where the row stands. */
export function readSlide(content: unknown, here: number): PlayedAnimation | undefined {
  const [segment] = (content as Partial<Slide> | undefined)?.segments ?? [];
  const to = placeIn(segment?.to);
  return to === undefined ? undefined : slide(placeIn(segment?.from) ?? here, to);
}

function placeIn(state: unknown): number | undefined {
  const { style_transform: text } = (state ?? {}) as { style_transform?: unknown };
  const [, place] = /^translate3d\((-?[\d.]+)px/.exec(String(text)) ?? [];
  return place === undefined ? undefined : Number(place);
}
