/** The rectangle that is drawn to select what lies in it, in the screen's coordinates. */

export interface Point {
  x: number;
  y: number;
}

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export const boxBetween = (from: Point, to: Point): Box => ({
  left: Math.min(from.x, to.x),
  top: Math.min(from.y, to.y),
  right: Math.max(from.x, to.x),
  bottom: Math.max(from.y, to.y),
});

/** Whether the first box holds all of the second, which has scrolled since it was measured. */
export const holds = (outer: Box, inner: Box, scrolled: Point): boolean =>
  inner.left - scrolled.x >= outer.left &&
  inner.top - scrolled.y >= outer.top &&
  inner.right - scrolled.x <= outer.right &&
  inner.bottom - scrolled.y <= outer.bottom;
