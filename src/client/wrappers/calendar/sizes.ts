/** The height that the calendar library gets for a style's height; the same for the width. Pure. */

export interface Size {
  /** Nothing when the library should not hear of it. */
  value?: unknown;
  /** To be read again when the page changes its size. */
  percentage?: string;
}

/** @param parentHeight the computed height of the node around the calendar, as "600px" */
export function sizeOf(size: unknown, parentHeight: () => string): Size {
  if (typeof size !== 'string' || size === 'parent' || size === 'auto') return { value: size };
  const whole = Number.parseInt(size, 10);
  if (size.includes('px')) return { value: whole };
  if (!size.includes('%')) return {};
  const parent = parentHeight();
  if (parent === '') return { value: size };
  if (!/\d/.test(parent)) {
    throw new Error(
      'It is not possible to calculate the height of the calendar. Check the parent height value or try with a value expressed in pixel.',
    );
  }
  return { value: (Number.parseFloat(parent) * whole) / 100, percentage: size };
}
