import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { convertDate } from './date-text.ts';

const now = new Date(2020, 0, 1, 12);
beforeEach(() => void vi.useFakeTimers({ now }));
afterEach(() => void vi.useRealTimers());

const local = new Date(2016, 4, 12, 10, 30);
const cases: [unknown, Date][] = [
  ['2016-05-12 10:30:00', local],
  ['2016-05-12T10:30:00', local],
  ['2016-05-12 10:30', local],
  ['2016-05-12T10:30:00.250Z', new Date(Date.UTC(2016, 4, 12, 10, 30, 0, 250))],
  ['2016-05-12 10:30:00+02:00', new Date(Date.UTC(2016, 4, 12, 8, 30))],
  ['2016-05-12', new Date(Date.UTC(2016, 4, 12))],
  ['2016-05', new Date(Date.UTC(2016, 4, 1))],
  ['2016', new Date(Date.UTC(2016, 0, 1))],
  [local, local],
  [local.getTime(), local],
  ['12/05/2016', now],
  ['giro 7', now],
  ['2016-02-31', now],
  ['2016-05-12T25:00', now],
  ['tomorrow', now],
  ['', now],
  [0, now],
  [null, now],
  [new Date(NaN), now],
  [{ year: 2016 }, now],
];

test.each(cases)('%j', (value, date) => {
  expect(convertDate(value)).toEqual(date);
});
