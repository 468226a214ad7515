/** Tells a short, still tap of one finger from all other touches. */

export const limits = {
  /** How far the finger may move, in screen pixels. */
  threshold: 20,
  /** How long it may stay, in milliseconds; null for as long as it likes. */
  timeThreshold: 300 as number | null,
};

/** The finger that may be tapping. */
export interface Tap {
  id: number;
  x: number;
  y: number;
  time: number;
}

interface Finger {
  identifier: number;
  screenX: number;
  screenY: number;
}
/** What a touch event tells; `own` are the fingers on the element that listens. */
export interface Touches {
  all: readonly Finger[];
  own: readonly Finger[];
  changed: readonly Finger[];
  time: number;
}

export function begin({ all, own, time }: Touches): Tap | undefined {
  const [finger] = own;
  if (!finger || all.length !== 1 || own.length !== 1) return undefined;
  return { id: finger.identifier, x: finger.screenX, y: finger.screenY, time };
}

export function move(tap: Tap | undefined, { all, own, changed }: Touches): Tap | undefined {
  const [finger] = changed;
  if (!tap || !finger || all.length !== 1 || own.length !== 1 || finger.identifier !== tap.id)
    return undefined;
  return Math.hypot(finger.screenX - tap.x, finger.screenY - tap.y) > limits.threshold ? undefined : tap;
}

/** Whether the end of a touch makes it a tap. */
export function isTap(tap: Tap | undefined, { all, changed, time }: Touches): tap is Tap {
  if (!tap || all.length) return false;
  const isShort = limits.timeThreshold === null || time - tap.time <= limits.timeThreshold;
  return isShort && changed.some(({ identifier }) => identifier === tap.id);
}
