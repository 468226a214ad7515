import type { Point } from '../../runtime/pointer.ts';

/** A finger pulls the next page of tabs in: pure steps from one place of the finger to the next. */

/** Where the finger goes: "left" leads to the next page. */
export type SwipeSide = 'left' | 'right';

export interface TabSwipe {
  /** Where the press was; once the pages move, where that began. */
  start: Point;
  /** Milliseconds. */
  startedAt: number;
  /** Set once the pages move. */
  side?: SwipeSide;
  /** px that the pages have moved to the left. */
  pulled: number;
}

/** px */
const slack = 10;
/** px in a millisecond, from which on the direction decides and not the distance. */
const fast = 0.2;

/** @returns nothing when the finger does something else */
export function swipe(
  state: TabSwipe,
  { x, y }: Point,
  canSwipe: (side: SwipeSide) => boolean,
): TabSwipe | undefined {
  const { start, side } = state;
  const pulled = start.x - x;
  if (side) {
    const isAgainst = side === 'left' ? pulled < 0 : pulled > 0;
    return { ...state, pulled: isAgainst ? pulled / 3 : pulled };
  }
  const dy = Math.abs(y - start.y);
  if (dy > Math.abs(pulled) && dy > slack) return undefined;
  const wanted = pulled > 0 ? 'left' : 'right';
  if (Math.abs(pulled) <= slack || !canSwipe(wanted)) return state;
  return { ...state, start: { x, y }, side: wanted };
}

/** Whether the page changes when the finger lets go now. */
export function changesPage(
  { start, startedAt, side, pulled }: TabSwipe,
  x: number,
  at: number,
  width: number,
) {
  const speed = Math.abs(start.x - x) / (at - startedAt);
  if (speed > fast) return side === (x > start.x ? 'right' : 'left');
  return Math.abs(pulled) > width / 2;
}
