/*
 * Checks, without a browser, how an upload's answer is read and how often progress is told.
 */
import { expect, test } from 'vitest';
import { progressFilter, storedAt } from './files.ts';

const first = { path: 'uploaded/a', _publicUrl: 'https://club/a' };

test.each<[unknown, number, object]>([
  [[first, { path: 'uploaded/b' }], 1, { path: 'uploaded/b' }],
  [JSON.stringify([first]), 0, { path: 'uploaded/a', publicUrl: 'https://club/a' }],
  [[{ _path: 'old' }], 0, { path: 'old' }],
  ['[]', 0, { serverResponse: '[]' }],
  ['fine', 0, { serverResponse: 'fine' }],
])('the answer %o to file %i says %o', (answer, place, expected) => {
  expect(storedAt(answer, place)).toEqual(expected);
});

test('progress is told twice a second, and at its end', () => {
  const isDue = progressFilter();
  // 9 comes 100 ms after the first report and is held back; 50 comes 600 ms after it and passes;
  // 100 passes only 10 ms later, being the end.
  const reports: [number, number][] = [[5, 0], [9, 100], [50, 600], [100, 610]]; // prettier-ignore
  expect(reports.map(([progress, now]) => isDue(progress, now))).toEqual([true, false, true, true]);
});
