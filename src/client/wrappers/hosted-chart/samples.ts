import type { RowReset } from '../../../shared/wire/row-data.ts';

/** What the view editor shows: a set of rows for each category of charts. */

const categories = {
  multiseries: [
    'LineChart',
    'ComboChart',
    'ImageChart',
    'AreaChart',
    'SteppedAreaChart',
    'ColumnChart',
    'Histogram',
    'BarChart',
    'CandlestickChart',
    'Table',
    'BubbleChart',
    'MotionChart',
  ],
  singleseries: ['PieChart', 'GeoChart', 'Gauge'],
  notext: ['ImageSparkLine', 'ScatterChart'],
  textonly: ['OrgChart'],
  tree: ['TreeMap'],
  date: ['AnnotatedTimeLine'],
  timeline: ['Timeline'],
  gantt: ['Gantt'],
  sankey: ['Sankey'],
} as const;

const months = ['January', 'February', 'March', 'April', 'May', 'June'];
const countries = ['Italy', 'France', 'Spain', 'Germany', 'Austria', 'Poland'];
const letters = 'ABCDEFGHIJKL'.split('');
const day = (year: number, month: number, date: number): Date => new Date(year, month - 1, date);

const sources = ['Brazil', 'Mexico', 'Canada', 'USA'];
const targets = ['Portugal', 'Spain', 'France', 'England'];
const flows = sources
  .flatMap((from, at) => targets.map((to, other) => [from, to, at === other ? 5 : 1]))
  .filter(([from, to]) => from !== 'USA' || to !== 'Portugal');

const samples: Record<keyof typeof categories, RowReset> = {
  multiseries: {
    columns: ['Month', ...letters.slice(0, 8)],
    data: months.map((month, at) => [
      month,
      ...letters.slice(0, 8).map((_, series) => 10 + ((at * 7 + series * 13) % 40)),
    ]),
  },
  singleseries: {
    columns: ['Country', 'A'],
    data: countries.map((country, at) => [country, 20 + ((at * 17) % 50)]),
  },
  notext: { columns: ['A', 'B'], data: months.map((_, at) => [5 + at * 3, 4 + ((at * 11) % 15)]) },
  textonly: {
    columns: ['Country', 'A'],
    data: months.map((_, at) => [letters[2 * at], letters[2 * at + 1]]),
  },
  tree: {
    columns: ['A', 'P', 'C', 'D'],
    data: [
      ['Global', '', 0, 0],
      ['America', 'Global', 0, 0],
      ['Europe', 'Global', 0, 0],
      ['Asia', 'Global', 0, 0],
      ['Brazil', 'America', 11, 10],
      ['Italy', 'Europe', 42, -11],
      ['France', 'Europe', 31, 12],
      ['Japan', 'Asia', 20, 5],
    ],
  },
  date: {
    columns: ['Date', 'A', 'B'],
    data: [2, 3, 4, 5, 6, 6].map((month, at) => [day(2014, month, 1), 10 + 10 * at, letters[at]]),
  },
  timeline: {
    columns: ['Name', 'Start', 'End'],
    data: [
      ['Washington', day(1789, 4, 30), day(1797, 3, 4)],
      ['Adams', day(1797, 3, 4), day(1801, 3, 4)],
      ['Jefferson', day(1801, 3, 4), day(1809, 3, 4)],
    ],
  },
  gantt: {
    columns: ['TaskID', 'TaskName', 'Start', 'End', 'Duration', 'PercentComplete', 'Dependencies'],
    data: [
      ['Research', 'Find sources', day(2018, 1, 1), day(2018, 1, 5), 0, 100, null],
      ['Outline', 'Outline paper', day(2018, 1, 5), day(2018, 1, 6), 0, 25, 'Research'],
      ['Write', 'Write paper', day(2018, 1, 6), day(2018, 1, 9), 0, 100, 'Research,Outline'],
    ],
  },
  sankey: { columns: ['From', 'To', 'Weight'], data: flows },
};

/** Nothing for a type that no category lists. */
export function sampleFor(type: string): RowReset | undefined {
  for (const [name, types] of Object.entries(categories)) {
    if ((types as readonly string[]).includes(type)) return samples[name as keyof typeof categories];
  }
  return undefined;
}
