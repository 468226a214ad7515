import { sizeOf, type Box, type Size } from '../../ui/geometry.ts';

/** Where a box with keys or wheels goes: below its field, or above it where there is no room. Numbers are px. */

/** The height for which there must be room. */
const height = 260;
/** Between the field and the box, in which the arrow stands. */
const gap = 10;

export interface Place {
  top: number;
  left: number;
  arrowTop: number;
  arrowLeft: number;
  isAbove: boolean;
}

/** @param margin kept free at the right edge when the box would go beyond it */
export function placeBelow(field: Box, width: number, area: Size, margin = 0): Place {
  const below = field.bottom + gap;
  const isAbove = below + height > area.height;
  const centred = field.left + sizeOf(field).width / 2 - width / 2;
  const left = Math.max(centred + width > area.width ? area.width - width - margin : centred, 0);
  return {
    top: Math.max(isAbove ? field.top - height - gap : below, 0),
    left,
    arrowTop: isAbove ? field.top - gap : field.bottom,
    arrowLeft: left + width / 2 - 10,
    isAbove,
  };
}

/** Where a list of options goes, and what is left on the field's other side. */
export interface Halves {
  isAbove: boolean;
  list: Span;
  rest: Span;
}

export interface Span {
  top: number;
  height: number;
}

/** On the side of the field that has more room. */
export function splitAround(field: Box, area: Box): Halves {
  const above = { top: area.top, height: Math.max(field.top - area.top - 1, 0) };
  const below = { top: field.bottom + 1, height: Math.max(area.bottom - field.bottom - 1, 0) };
  const isAbove = above.height > below.height;
  return isAbove ? { isAbove, list: above, rest: below } : { isAbove, list: below, rest: above };
}
