import { expect, test } from 'vitest';
import { rippleMotion } from './ripple.ts';

test.each<[string, [number, number, number, number], diameter: number, scale: number]>([
  ['in the middle', [100, 40, 50, 20], 107.7, 318.25],
  ['near a corner: no more than 240 px', [300, 48, 10, 10], 240, 399.48],
  ['on something small: no less than 64 px', [40, 40, 20, 20], 64, 276.77],
  ['on something very small: no faster', [20, 20, 10, 10], 64, 260],
])('%s', (_, press, diameter, scale) => {
  const motion = rippleMotion(...press);
  expect(motion.diameter).toBeCloseTo(diameter, 1);
  expect(motion.scale).toBeCloseTo(scale, 1);
  expect(motion.fade + motion.delay).toBeCloseTo(motion.scale);
});
