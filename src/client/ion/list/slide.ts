/** How a row slides sideways over the commands beside it. Distances are px in the direction that uncovers them. */

export type SwipeSide = 'left' | 'right';

export interface Sample {
  x: number;
  y: number;
  /** Milliseconds. */
  time: number;
}

/** px that a finger may move while it rests. */
const rest = 8;
const threshold = 10;

export const hasLeft = (start: Sample, now: Sample): boolean =>
  Math.abs(now.x - start.x) > rest || Math.abs(now.y - start.y) > rest;

/** What a pressed row does next: slide over the commands of a side, leave the gesture to others, or wait. */
export function nextOf(
  start: Sample,
  { x, y }: Sample,
  hasCommands: (side: SwipeSide) => boolean,
  open?: SwipeSide,
): SwipeSide | 'leave' | 'wait' {
  const dx = start.x - x;
  const dy = Math.abs(start.y - y);
  if (open) return Math.abs(dx) > threshold ? open : 'wait';
  if (dy > Math.abs(dx) && dy > threshold) return 'leave';
  if (dx > threshold && hasCommands('right')) return 'right';
  if (dx < -threshold && hasCommands('left')) return 'left';
  return 'wait';
}

/** What lies beside the row. */
export interface Track {
  side: SwipeSide;
  /** px of all commands. */
  width: number;
  rowWidth: number;
  /** A long slide runs one of them. */
  hasDefault: boolean;
}

export interface Slide {
  track: Track;
  /** Where the finger was when the row began to slide. */
  x: number;
  pressedAt: number;
  /** How far the row stood open then. */
  from: number;
  distance: number;
  /** The slide that the default command is measured against. */
  limit: number;
  /** Since when the release would run the default command. */
  activeSince?: number | undefined;
  /** Until then the row glides back to the finger instead of following it. */
  glidesUntil: number;
}

/** px beyond the limit, either way, that switch the default command. */
const play = 20;
const glide = 700;

const firstLimit = ({ width, rowWidth }: Track): number => Math.max(width + play, rowWidth / 2 - play);

export function beginSlide(start: Sample, { x }: Sample, track: Track, isOpen: boolean): Slide {
  const from = isOpen ? track.width : 0;
  return { track, x, pressedAt: start.time, from, distance: from, limit: firstLimit(track), glidesUntil: 0 };
}

export function slideTo(slide: Slide, { x, time }: Sample): Slide {
  const { track, from } = slide;
  const { width, hasDefault } = track;
  const pulled = Math.max(from + uncovered(slide, x), 0);
  if (!hasDefault) return { ...slide, distance: pulled > width ? (pulled + width) / 2 : pulled };
  const next = { ...slide, distance: pulled };
  if (slide.activeSince === undefined) {
    if (pulled > slide.limit + play) return { ...next, activeSince: time, limit: pulled };
    return { ...next, limit: Math.max(Math.min(pulled, slide.limit), firstLimit(track)) };
  }
  if (pulled >= slide.limit - play) return { ...next, limit: Math.max(slide.limit, pulled) };
  return { ...next, activeSince: undefined, glidesUntil: time + glide };
}

const uncovered = ({ x: start, track: { side } }: Slide, x: number): number =>
  side === 'right' ? start - x : x - start;

/** How far the row stands from its place; with the default command active it makes room for that alone. */
export const shownDistance = ({ activeSince, distance, track }: Slide): number =>
  activeSince === undefined ? distance : 0.95 * track.rowWidth;

/** px per millisecond above which the direction decides, not the place. */
const flick = 0.2;

/** Whether the commands stay uncovered when the finger leaves the row. */
export function staysOpen(slide: Slide, { x, time }: Sample): boolean {
  const moved = uncovered(slide, x);
  if (Math.abs(moved) / (time - slide.pressedAt) > flick) return moved > 0;
  return shownDistance(slide) > slide.track.width / 2;
}

/** A default command that has just become active may be an accident. */
export const runsDefault = ({ activeSince }: Slide, { time }: Sample): boolean =>
  activeSince !== undefined && time - activeSince > 200;
