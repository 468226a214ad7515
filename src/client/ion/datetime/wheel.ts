/**
 * The movement of a wheel that turns under a finger, rolls on and stops at an option. Pure: each step takes the wheel as it
 * is and says what comes of it. Offsets are whole px: 0 shows the first option in the middle, and they fall as it turns up.
 */

export interface Wheel {
  offset: number;
  /** px of one option. */
  size: number;
  /** The first and last option that may be chosen. */
  first: number;
  last: number;
  /** px a frame; positive when the options go up. */
  velocity: number;
  press?: Press | undefined;
  /** The last press was no drag, so the click that follows it chooses an option. */
  isClick: boolean;
}

interface Sample {
  y: number;
  /** Milliseconds. */
  time: number;
}

interface Press {
  from: number;
  samples: Sample[];
  /** Pulled beyond the first (1) or last (-1) option. */
  stretch: number;
}

export interface Step {
  wheel: Wheel;
  /** Where the options are drawn; a pull beyond the end is only drawn. */
  offset: number;
  /** Milliseconds that they take to get there. */
  duration: number;
  /** The option in the middle counts now. */
  settles: boolean;
  /** Another frame of the movement follows. */
  rolls: boolean;
}

const top = ({ first, size }: Wheel): number => -first * size || 0;
const bottom = ({ last, size }: Wheel): number => -last * size || 0;

/** The option nearest the middle; half-way it is the earlier one. */
export const optionAt = (offset: number, size: number): number => -Math.round(offset / size) || 0;

const still = (wheel: Wheel, offset: number, duration = 0): Step => ({
  wheel: { ...wheel, offset, velocity: 0, press: undefined },
  offset,
  duration,
  settles: true,
  rolls: false,
});

/** Brings an option to the middle. */
export const select = (wheel: Wheel, option: number, duration: number): Step =>
  still(wheel, -option * wheel.size || 0, duration);

/** Stops the wheel. A press on one that turns does no more than that. */
export const press = (wheel: Wheel, at: Sample): Wheel => ({
  ...wheel,
  velocity: 0,
  press: { from: at.y, samples: [at], stretch: 0 },
  isClick: wheel.velocity === 0,
});

export function move(wheel: Wheel, at: Sample): Step | undefined {
  if (!wheel.press) return undefined;
  const { from, samples } = wheel.press;
  const wanted = wheel.offset + at.y - from;
  const above = wanted - top(wheel);
  const below = bottom(wheel) - wanted;
  let offset = wanted;
  if (above > 0) offset = top(wheel) + above ** 0.8;
  else if (below > 0) offset = bottom(wheel) - below + below ** 0.9;
  const stretch = above > 0 ? 1 : below > 0 ? -1 : 0;
  return {
    wheel: {
      ...wheel,
      press: { from, samples: [...samples, at], stretch },
      isClick: wheel.isClick && Math.abs(at.y - from) <= 10,
    },
    offset: Math.round(offset),
    duration: 0,
    settles: false,
    rolls: false,
  };
}

/** The last milliseconds of a press: they say how fast it was. */
const remembered = 150;
const frame = 1000 / 60;

/** A drag rolls on; a mere press goes back to the option in the middle. */
export function release(wheel: Wheel, at: Sample): Step | undefined {
  if (!wheel.press) return undefined;
  const { from, samples, stretch } = wheel.press;
  if (stretch) return still(wheel, stretch > 0 ? top(wheel) : bottom(wheel), 100);
  if (Math.abs(at.y - from) <= 3) return select(wheel, optionAt(wheel.offset, wheel.size), 250);
  const start = samples.find(({ time }) => time > at.time - remembered && time < at.time);
  const velocity = start ? ((start.y - at.y) / (at.time - start.time)) * frame : 0;
  const offset = Math.round(wheel.offset + at.y - from);
  const next = { ...wheel, offset, velocity, press: undefined };
  return { wheel: next, offset, duration: 0, settles: true, rolls: true };
}

/** One frame of the movement after a release: ever slower, then one px at a time to the next option. */
export function roll(wheel: Wheel): Step {
  const { size, offset: before } = wheel;
  const rest = Math.abs(before % size);
  if (!wheel.velocity && !rest) return still(wheel, before);
  const slower = wheel.velocity * 0.97 || (rest > size / 2 ? 1 : -1);
  let velocity = Math.sign(slower) * Math.max(Math.abs(slower), 1);
  const wanted = Math.round(before - velocity);
  const offset = Math.max(Math.min(wanted, top(wheel)), bottom(wheel));
  if (offset !== wanted) velocity = 0;
  if (offset % size === 0 && Math.abs(velocity) <= 1) return still(wheel, offset);
  return { wheel: { ...wheel, offset, velocity }, offset, duration: 0, settles: false, rolls: true };
}
