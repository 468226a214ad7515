/** The places of popups: pure arithmetic in px, seen from the corner of the app's visible area. */

export type Side = 'top' | 'right' | 'bottom' | 'left';

export interface Box {
  top: number;
  left: number;
  bottom: number;
  right: number;
}

export interface Size {
  width: number;
  height: number;
}

export const sizeOf = ({ top, left, bottom, right }: Box): Size => ({
  width: right - left,
  height: bottom - top,
});

export const opposite = (side: Side): Side =>
  ({ top: 'bottom', bottom: 'top', left: 'right', right: 'left' })[side] as Side;

/** Everything that decides where a popup goes beside the element that it belongs to. */
export interface Beside {
  side: Side;
  reference: Box;
  popup: Size;
  /** The app's area. */
  area: Size;
  /** How far down the window reaches. */
  windowHeight: number;
  /** The length of the whisker between the two. */
  whisker: number;
  /** Extra distance; negative values let the popup cover the reference. */
  offset: number;
}

export interface Placement {
  top: number;
  left: number;
  /** The side of the popup that looks at the reference. */
  whiskerSide: Side;
}

/** On the side that was asked for, else on the one opposite; nowhere when the popup fits on neither. */
export function placeBeside(wanted: Beside): Placement | undefined {
  return placeOn(wanted) ?? placeOn({ ...wanted, side: opposite(wanted.side) });
}

function placeOn({
  side,
  reference,
  popup,
  area,
  windowHeight,
  whisker,
  offset,
}: Beside): Placement | undefined {
  const { width, height } = sizeOf(reference);
  const gap = whisker + offset;
  const whiskerSide = opposite(side);
  if (side === 'top' || side === 'bottom') {
    const above = reference.top - popup.height - gap;
    // The offset is not counted below: a popup that is meant to cover its reference may reach the edge.
    const fits = side === 'top' ? above >= 0 : reference.bottom + whisker + popup.height <= windowHeight;
    if (!fits) return undefined;
    const centred = Math.max(reference.left + (width - popup.width) / 2, 0);
    const left = centred + popup.width > area.width ? Math.max(reference.right - popup.width, 0) : centred;
    return { top: side === 'top' ? above : reference.bottom + gap, left, whiskerSide };
  }
  if (side !== 'left' && side !== 'right') return undefined;
  const before = reference.left - popup.width - gap;
  const fits = side === 'left' ? before >= 0 : reference.right + whisker + popup.width <= area.width;
  if (!fits) return undefined;
  let top = reference.top + (height - popup.height) / 2;
  if (top < 0) top = side === 'left' ? reference.top : 0;
  if (top + popup.height > area.height) top = Math.max(reference.bottom - popup.height, 0);
  return { top, left: side === 'left' ? before : reference.right + gap, whiskerSide };
}

/** The two triangles of a whisker: the outer has the colour of the border, the inner that of the popup. */
export interface WhiskerPlace {
  wExtLeft: number;
  wExtTop: number;
  wIntLeft: number;
  wIntTop: number;
}

/** @param shift how far the inner triangle lies along the edge from the outer one */
export function placeWhisker(
  side: Side,
  { reference, popup, borders }: { reference: Box; popup: Box; borders: Box },
  size: number,
  shift: number,
): WhiskerPlace {
  const half = (size * Math.SQRT2) / 2;
  const border = borders[side];
  const inwards = 1 + Math.max(border, 0);
  if (side === 'top' || side === 'bottom') {
    const wExtLeft = (reference.left + reference.right) / 2 - half;
    const wExtTop = side === 'top' ? popup.top - size + border : popup.bottom - border + 1;
    const wIntTop = side === 'top' ? wExtTop + inwards : wExtTop - inwards;
    return { wExtLeft, wExtTop, wIntLeft: wExtLeft + shift, wIntTop };
  }
  const wExtTop = (reference.top + reference.bottom) / 2 - half;
  const wExtLeft = side === 'left' ? popup.left - size + border : popup.right - border + 1;
  const wIntLeft = side === 'left' ? wExtLeft + inwards : wExtLeft - inwards;
  return { wExtLeft, wExtTop, wIntLeft, wIntTop: wExtTop + shift };
}
