import moment from 'moment-timezone';
import { mostInDate } from '../locale/date-texts.ts';

const days = new Map([
  ['yesterday', -1],
  ['today', 0],
  ['tomorrow', 1],
]);

const months = ['MM/YYYY', 'M/YYYY', 'MM-YYYY', 'M-YYYY', 'MMM YYYY'];

/** Makes dates as the date library does; a session makes them in its own time zone. */
export type DateMaker = (text?: string, patterns?: string | string[], strict?: boolean) => moment.Moment;

/**
 * The start of the year, month or day that somebody searches by, moved by so many of them: "2019", "6/2019", "Jun 2019",
 * "Jun" of this year, "today". Without a maker of dates it is read in the host's time zone and language.
 */
export function parsePartialDate(text: string, add = 0, date: DateMaker = moment): Date | null {
  if (typeof text !== 'string' || text.length > mostInDate) return null;
  const day = days.get(text.toLowerCase());
  if (day !== undefined)
    return date()
      .startOf('day')
      .add(day + add, 'days')
      .toDate();
  if (/^\d{4}./.test(text)) return null; // a whole day; trying every form on it takes long
  const year = date(text, 'YYYY', true);
  if (year.isValid()) return year.add(add, 'years').toDate();
  const month = date(text.length === 3 ? `${text} ${date().year()}` : text, months, true);
  return month.isValid() ? month.add(add, 'months').toDate() : null;
}
