/** How pages follow a finger: pure arithmetic in px along the axis of the swipe. */

export interface Drag {
  /** The container's size. */
  size: number;
  /** 1 when the next page is pulled in, -1 for the one before. */
  way: 1 | -1;
  /** There is such a page. */
  hasNeighbour: boolean;
}

/**
 * The offset of the page that shows; its neighbour lies one size further. Either can be drawn past its place by a tenth of
 * the size. Where there is no neighbour the page follows at half the way, which tells that nothing comes.
 */
export function offsetAt(distance: number, { size, way, hasNeighbour }: Drag): number {
  if (!hasNeighbour) return Math.floor(distance / 2);
  const past = size / 10;
  const [least, most] = way > 0 ? [-size - past, past] : [-past, size + past];
  return Math.min(Math.max(distance, least), most);
}

/** A finger that leaves after more than a fifth of the size, counted towards the neighbour, changes the page. */
export const turnsPage = (distance: number, { size, way, hasNeighbour }: Drag): boolean =>
  hasNeighbour && -way * distance > size / 5;
