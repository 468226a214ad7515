import { expect, test } from 'vitest';
import { choose, turn, type DateParts } from './bounds.ts';
import { columnsOf, widthsOf, type DateWords } from './columns.ts';

const words: DateWords = {
  months: ['January', 'February', 'March'],
  monthsShort: ['Jan', 'Feb', 'Mar'],
  longFormat: (token) => ({ L: 'MM/DD/YYYY' })[token],
};
const columns = (format: string, step = 1) =>
  columnsOf(format, { firstYear: 1900, lastYear: 2050, step, words });

test.each([
  ['DD/MM/YYYY', ['day 01-31', 'month 01-12', 'year 1900-2050'], [64, 32, 64]],
  ['HH:mm', ['hour 00-23', 'minute 00-59'], [32, 32]],
  [
    'DD/MM/YYYY HH:mm',
    ['day 01-31', 'month 01-12', 'year 1900-2050', 'hour 00-23', 'minute 00-59'],
    [24, 24, 48, 24, 24],
  ],
  ['dddd D [de] MMM YY', ['day 01-31', 'month Jan-Mar', 'year 00-50'], [32, 48, 32]],
  ['h:m a', ['hour 0-11', 'minute 0-59', 'ampm am-pm'], [32, 32, 32]],
  ['k', ['hour 1-24'], [24]],
  ['L', ['month 01-12', 'day 01-31', 'year 1900-2050'], [64, 32, 64]],
  ['Q W X', [], []],
])('the wheels of %s', (format, wheels, widths) => {
  const made = columns(format);
  const texts = made.map(({ name, options }) => `${name} ${options[0]!.text}-${options.at(-1)!.text}`);
  expect([texts, widthsOf(made)]).toEqual([wheels, widths]);
});

const first: DateParts = [1900, 0, 1, 0, 0, 0];
const last: DateParts = [2050, 11, 31, 23, 59, 59];

interface Case {
  format: string;
  date: DateParts;
  min?: DateParts;
  max?: DateParts;
  step?: number;
  /** The texts in the middle of the wheels. */
  shown: string;
  /** The first and last text of each wheel that may be chosen. */
  allowed?: string;
}

test.each<[string, Case]>([
  [
    'the months of the last year end with the bound',
    {
      format: 'DD/MM/YYYY',
      date: [2020, 4, 9, 8, 7, 6],
      max: [2020, 4, 10, 0, 0, 0],
      shown: '09/05/2020',
      allowed: '01-10 01-05 1900-2020',
    },
  ],
  [
    'a month has its days',
    {
      format: 'DD/MM/YYYY',
      date: [2021, 1, 31, 0, 0, 0],
      shown: '28/02/2021',
      allowed: '01-28 01-12 1900-2050',
    },
  ],
  [
    'a minute between two steps goes to the lower one',
    {
      format: 'HH:mm',
      date: [2020, 0, 1, 10, 52, 0],
      min: [2020, 0, 1, 10, 30, 0],
      step: 15,
      shown: '10:45',
      allowed: '10-23 30-45',
    },
  ],
  ['noon is the twelfth hour of the day', { format: 'h a', date: [2020, 0, 1, 12, 0, 0], shown: '0 pm' }],
  [
    'half a day lies before the bound',
    {
      format: 'h a',
      date: [2020, 0, 1, 0, 0, 0],
      min: [2020, 0, 1, 13, 0, 0],
      shown: '1 pm',
      allowed: '1-11 pm-pm',
    },
  ],
  [
    'hours from 1 to 24',
    { format: 'k', date: [2020, 0, 1, 0, 0, 0], max: [2020, 0, 1, 5, 0, 0], shown: '24' },
  ],
])('%s', (_, { format, date, min = first, max = last, step, shown, allowed }) => {
  const made = columns(format, step);
  const { wheels } = choose(made, date, min, max);
  const texts = wheels.map(({ position }, at) => made[at]!.options[position]!.text);
  expect(texts).toEqual(shown.split(/[/: ]/));
  if (!allowed) return;
  const open = wheels.map((wheel, at) => {
    const options = made[at]!.options.filter((_option, place) => wheel.allowed[place]);
    return `${options[0]!.text}-${options.at(-1)!.text}`;
  });
  expect(open.join(' ')).toBe(allowed);
});

test('a day that the old month lacks can be chosen with the new one', () => {
  const made = columns('DD/MM/YYYY');
  const january = turn(made[1]!, 0, [2021, 1, 28, 5, 6, 7]);
  const { parts } = choose(made, turn(made[0]!, 30, january), first, last);
  expect(parts).toEqual([2021, 0, 31, 5, 6, 7]);
});
