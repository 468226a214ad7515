/** How long the page stays in each place, in milliseconds. */
export const stepTime = 50;

const cycle = [
  { marginLeft: '-3px', marginTop: '0' },
  { marginLeft: '0', marginTop: '3px' },
  { marginLeft: '0', marginTop: '-3px' },
  { marginLeft: '0', marginTop: '0' },
];

/** The places of a page that shakes for a time: a first push, and then whole cycles. In the last one it is back. */
export function shake(time: number): Keyframe[] {
  const cycles = Math.max(1, Math.ceil(time / stepTime / cycle.length));
  const start = [cycle.at(-1)!, { marginLeft: '3px', marginTop: '0' }];
  const places = [...start, ...Array.from({ length: cycles }, () => cycle).flat()];
  return places.map((place) => ({ ...place, easing: 'step-end' }));
}
