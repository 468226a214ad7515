import moment from 'moment';
import { dateFormat } from '../../../shared/widgets/reports.ts';
import { dateOf } from '../../ui/dates.ts';

/** The texts of dates that a picker shows, and those that the server side takes. Pure. */

interface Form {
  /** How the picker shows it; without one the picker's own format holds. */
  shown?: string;
  /** The datatype whose values look like it. */
  datatype?: string;
}

const forms = new Map<unknown, Form>([
  ['date', { shown: 'L', datatype: 'da' }],
  ['time', { shown: 'LT', datatype: 'ti' }],
  ['datetime', {}],
  ['datetime-local', {}],
]);

/** Fields of these types show text while they have a picker. */
export const isDateType = (type: unknown): boolean => forms.has(type);

export const shownFormat = (type: unknown): string | undefined => forms.get(type)?.shown;

/** What the picker shows when nobody says how. */
const usual = 'L LT';

/** A date of the server side: as all systems write it, or as the picker shows it, and nothing that only looks like one. */
export function readDate(value: unknown, type: unknown, format: string | false = false): Date | undefined {
  const date = dateOf(value, forms.get(type)?.datatype);
  if (date || typeof value !== 'string') return date;
  const shown = moment(value, format || usual, true);
  return shown.isValid() ? shown.toDate() : undefined;
}

const whole = /^(\d{4}-\d\d-\d\d|\d\d:\d\d)/;

/** A date that the user types, in the order in which the picker shows dates: "3/5/12" will do, and "030512". */
export function readTyped(text: string, type: unknown, format: string | false = false): Date | undefined {
  const date = whole.test(text) ? readDate(text, type, format) : undefined;
  if (date) return date;
  const typed = moment(text, format || usual);
  return typed.isValid() ? typed.toDate() : undefined;
}

/** What the server side gets for a date; the empty text for none. */
export function writeDate(date: Date | undefined, type: unknown): string {
  if (!date) return '';
  const format = dateFormat('BSInput', type);
  return format ? moment(date).format(format) : date.toISOString();
}
