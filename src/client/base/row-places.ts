/** Where a dragged row goes, and how the others make room: pure arithmetic in px, from the list's top. */

export interface Span {
  top: number;
  height: number;
}

const middle = ({ top, height }: Span): number => top + height / 2;

/** The row changes places with another once it covers half of it. */
export function placeAfter(rows: readonly Span[], from: number, offset: number): number {
  const top = rows[from]!.top + offset;
  const bottom = top + rows[from]!.height;
  const above = rows.findIndex((row, place) => place < from && top < middle(row));
  if (above >= 0) return above;
  const below = rows.findLastIndex((row, place) => place > from && bottom > middle(row));
  return below < 0 ? from : below;
}

/** How far another row moves while the dragged one is over a new place. */
export function shiftOf(rows: readonly Span[], from: number, to: number, place: number): number {
  const { top, height } = rows[from]!;
  if (place > from && place <= to) return top - rows[from + 1]!.top;
  if (place < from && place >= to) return top + height - rows[from - 1]!.top - rows[from - 1]!.height;
  return 0;
}
