import type { LocalVideo } from '../../../shared/widgets/base/webrtc.ts';
import type { Box } from '../../ui/geometry.ts';

/** The place of the small picture over the large one. Pure. */

export interface LocalPlace {
  /** Percent of the large picture's width. */
  width: number;
  across: string;
  down: string;
}

/** What a setting leaves out stays as it is. */
export function readPlace({ width, position }: LocalVideo, before: LocalPlace): LocalPlace {
  const [across = 'right', down = 'bottom'] = position?.trim().split(/\s+/) ?? [before.across, before.down];
  return { width: width === undefined ? before.width : Number.parseFloat(width) || 25, across, down };
}

export const usualPlace: LocalPlace = { width: 25, across: 'right', down: 'bottom' };

/** Where the space that is left over goes: all behind, half, or all before. */
const share = (word: string, start: string): number => (word === start ? 0 : word === 'center' ? 0.5 : 1);

/** Pictures are three quarters as high as wide, and margins count in parts of the width too. */
const shape = 0.75;

/** Percent of the large picture's width. */
export function marginsOf({ width, across, down }: LocalPlace): { left: number; top: number } {
  const room = 100 - width;
  return { left: room * share(across, 'left'), top: room * shape * share(down, 'top') };
}

/** px, as the shell gets them. */
export interface Area {
  t: number;
  l: number;
  w: number;
  h: number;
}

/** The areas that the shell fills with the pictures when it has the call. */
export function shellAreas(
  { top, left, bottom, right }: Box,
  { width, across, down }: LocalPlace,
): { remote: Area; local: Area } {
  const remote = { t: top, l: left, w: right - left, h: bottom - top };
  const side = (width * remote.w) / 100;
  const l = left + (across === 'right' ? remote.w - side : 0);
  const t = top + (down === 'bottom' ? remote.h - side : 0);
  return { remote, local: { w: side, h: side, t, l } };
}
