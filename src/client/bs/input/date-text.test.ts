import moment from 'moment';
import 'moment/locale/it.js';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { readDate, readTyped, shownFormat, writeDate } from './date-text.ts';

beforeAll(() => void moment.locale('it'));
afterAll(() => void moment.locale('en'));

test.each([
  ['date', '2012-05-03', '2012-05-03'],
  ['date', '2012-05-03 10:05', '2012-05-03'],
  ['date', '03/05/2012', '2012-05-03', 'L'],
  ['date', '10:05', ''],
  ['date', '2012-13-03', ''],
  ['date', 'soon', ''],
  ['time', '10:05', '10:05'],
  ['time', '2012-05-03T10:05:33', '10:05'],
  ['time', '03/05/2012', '', 'LT'],
  ['datetime', '2012-05-03T10:05:33', '2012-05-03 10:05'],
  ['datetime', '03/05/2012 10:05', '2012-05-03 10:05'],
  ['datetime', '', ''],
  ['datetime', null, ''],
])('as %s, %s is %j', (type, given, sent, format?) => {
  expect(writeDate(readDate(given, type, format), type)).toBe(sent);
});

test.each([
  ['date', '3/5/2012', '2012-05-03'],
  ['date', '030512', '2012-05-03'],
  ['date', '2012-05-03', '2012-05-03'],
  ['date', '31/2/2012', ''],
  ['date', 'soon', ''],
  ['time', '9.05', '09:05'],
  ['time', '0905', '09:05'],
])('as %s, users may type %s', (type, typed, sent) => {
  expect(writeDate(readTyped(typed, type, shownFormat(type)), type)).toBe(sent);
});
