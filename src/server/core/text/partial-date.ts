import moment from 'moment-timezone';

const days = new Map([
  ['yesterday', -1],
  ['today', 0],
  ['tomorrow', 1],
]);

const months = ['MM/YYYY', 'M/YYYY', 'MM-YYYY', 'M-YYYY', 'MMM YYYY'];

/**
 * The start of the year, month or day that somebody searches by, moved by so many of them: "2019", "6/2019", "Jun 2019",
 * "Jun" of this year, "today". It is read in the host's time zone and language.
 */
export function parsePartialDate(text: string, add = 0): Date | null {
  if (typeof text !== 'string') return null;
  const day = days.get(text.toLowerCase());
  if (day !== undefined)
    return moment()
      .startOf('day')
      .add(day + add, 'days')
      .toDate();
  const year = moment(text, 'YYYY', true);
  if (year.isValid()) return year.add(add, 'years').toDate();
  const month = moment(text.length === 3 ? `${text} ${moment().year()}` : text, months, true);
  return month.isValid() ? month.add(add, 'months').toDate() : null;
}
