import moment from 'moment';
import { isGiven } from './is-given.ts';

/** Dates in the rows of data maps, for widgets that show them. Pure. */

/** A date of a row, read by the column's datatype: a day ("da") begins where the user is. Other texts than ISO are none. */
export function dateOf(value: unknown, datatype?: string): Date | undefined {
  if (!isGiven(value)) return undefined;
  const isDayTime = datatype === 'ti' && typeof value === 'string' && /^\d\d:/.test(value);
  const text = isDayTime ? `1970-01-01T${value}` : value;
  const date = typeof text === 'string' ? moment(text, moment.ISO_8601) : moment(text as Date | number);
  if (!date.isValid()) return undefined;
  return (datatype === 'da' ? date.startOf('day') : date).toDate();
}

/** The text from which a row reads the date for a column of that datatype. */
export function dateText(date: Date, datatype?: string): string {
  if (datatype === 'da') return moment(date).format('YYYY-MM-DD');
  return datatype === 'ti' ? moment(date).format('HH:mm:ss.SSS') : date.toISOString();
}

const day = 'YYYY-MM-DD';
const minute = 'YYYY-MM-DD[T]HH:mm';
const dateFormats: Partial<Record<string, string>> = {
  date: day,
  'date-local': day,
  datetime: minute,
  'datetime-local': minute,
};

/** A point in time as the page's own date fields take it: where the user is. One that can't be read shows as none. */
export function shownDate(value: unknown, type: unknown): unknown {
  const format = dateFormats[String(type)];
  if (!format) return value;
  const date = dateOf(value);
  return date ? moment(date).format(format) : '';
}
