import type { Point } from '../../runtime/pointer.ts';

/** A finger pulls the open menu out of the screen: a pure step from one place of the finger to the next. */

export interface MenuDrag {
  /** Where the press was; once the menu moves, where that began. */
  start: Point;
  lastX: number;
  moves: boolean;
  /** px that the menu has been pulled to the left. */
  pulled: number;
  /** What a release would do now. */
  closes: boolean;
}

export const startDrag = (start: Point): MenuDrag => ({
  start,
  lastX: start.x,
  moves: false,
  pulled: 0,
  closes: false,
});

/** px */
const slack = 10;
const scrollSlack = 20;
const enough = 40;

/** @returns nothing when the finger scrolls what the menu shows */
export function drag(state: MenuDrag, { x, y }: Point, menuWidth: number): MenuDrag | undefined {
  let { start, moves } = state;
  if (!moves) {
    const [dx, dy] = [Math.abs(x - start.x), Math.abs(y - start.y)];
    if (dy > 2 * dx && dy > scrollSlack) return undefined;
    if (dx <= slack) return { ...state, lastX: x };
    moves = true;
    start = { x, y };
  }
  const pulled = Math.max(start.x - x, 0);
  const returns = x > state.lastX;
  return { start, moves, pulled, lastX: x, closes: !returns && pulled > Math.min(menuWidth / 2, enough) };
}
