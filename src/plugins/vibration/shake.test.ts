import { expect, test } from 'vitest';
import { shake, stepTime } from './shake.ts';

test.each([
  [1000, 1050],
  [300, 450],
  [0, 250],
])('a page that shakes for %i ms is back after %i ms', (time, whole) => {
  const places = shake(time);
  expect((places.length - 1) * stepTime).toBe(whole);
  expect(places.at(-1)).toMatchObject({ marginLeft: '0', marginTop: '0' });
});
