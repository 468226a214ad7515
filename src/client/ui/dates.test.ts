import { expect, test } from 'vitest';
import { dateOf, dateText } from './dates.ts';

const evening = new Date(2026, 4, 1, 20, 30);
const day = new Date(2026, 4, 1);

test.each([
  ['an instant', evening.toISOString(), 'dt', evening],
  ['a day', '2026-05-01', 'da', day],
  ['the day of an instant', evening.toISOString(), 'da', day],
  ['a time of day', '20:30', 'ti', new Date(1970, 0, 1, 20, 30)],
  ['a number', evening.getTime(), undefined, evening],
  ['another text', 'Friday', 'dt', undefined],
  ['nothing', null, 'dt', undefined],
])('reads %s', (_, value, datatype, expected) => {
  expect(dateOf(value, datatype)).toEqual(expected);
});

test('writes what a row reads', () => {
  expect(dateText(evening, 'dt')).toBe(evening.toISOString());
  expect(dateText(evening, 'da')).toBe('2026-05-01');
  expect(dateText(evening, 'ti')).toBe('20:30:00.000');
});
