import moment, { type Moment } from 'moment';
import type { RowReset, RowValues } from '../../../shared/wire/row-data.ts';
import { dateOf, dateText } from '../../ui/dates.ts';

/** Rows as events of the calendar library, and its dates as rows hold them. Pure. */

export type Event = Record<string, unknown>;

/** The names and datatypes of a row's values. */
export type Columns = Pick<RowReset, 'columns' | 'schema'>;

export const datatypeOf = ({ schema }: Columns, name: string): string | undefined =>
  (schema?.[name] as { dt?: string } | undefined)?.dt;

/** A row's values by the names of their columns. */
export const membersOf = ({ columns }: Columns, row: RowValues): Event =>
  Object.fromEntries(columns.map((name, at) => [name, row[at]]));

const colours = new Set(['color', 'backgroundColor', 'borderColor', 'textColor']);

/**
 * The event that the library draws. It writes colours and classes into the page as they are, so only what is a colour or a
 * class may pass; `isScript` says the same of addresses.
 */
export function drawnEvent(members: Event, columns: Columns, isScript: (address: string) => boolean): Event {
  const event: Event = {};
  for (const [name, value] of Object.entries(members)) {
    if (name === 'start' || name === 'end') event[name] = drawnDate(value, datatypeOf(columns, name));
    else if (value === null || value === undefined) continue;
    else if (colours.has(name) && !/^[\w#%.,/() -]+$/.test(String(value))) continue;
    else if (name === 'className' && !/^[\w -]*$/.test(String(value))) continue;
    else if (name === 'url' && isScript(String(value))) continue;
    else event[name] = value;
  }
  return event;
}

/** A text without a time is a whole day where the user is. Times of a day alone are the library's own matter. */
function drawnDate(value: unknown, datatype?: string): unknown {
  const date = datatype === 'ti' ? undefined : dateOf(value, datatype);
  const isDay = datatype === 'da' || (!datatype && /^\d{4}-\d\d-\d\d$/.test(String(value)));
  return date && isDay ? dateText(date, 'da') : (date ?? value);
}

/** A date of the library as the row holds it. Those of whole days have no time zone. */
export function writtenDate(date: Moment, datatype?: string): string {
  const isDay = !(date as Moment & { hasTime(): boolean }).hasTime();
  return dateText(isDay ? moment(date.format('YYYY-MM-DD')).toDate() : date.toDate(), datatype);
}

/** A date that a caller gives, as the row holds it. */
export function writtenValue(value: unknown, datatype?: string): unknown {
  const date = dateOf(value, datatype);
  return date ? dateText(date, datatype) : value;
}

/** Whether an event has all the values that the filter gives; dates are the same when they are the same moment. */
export const matches = (event: Event, filter: Event): boolean =>
  ['id', 'title', 'start', 'end'].every((name) => {
    if (!Object.hasOwn(filter, name) || filter[name] === undefined) return true;
    if (filter[name] === event[name]) return true;
    const wanted = name === 'start' || name === 'end' ? dateOf(filter[name]) : undefined;
    return wanted !== undefined && wanted.getTime() === dateOf(event[name])?.getTime();
  });
