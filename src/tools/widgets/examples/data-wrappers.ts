/*
 * Shows a calendar and two kinds of charts fed with tables: `columns` names the fields and each
 * row lists its values in that order. Each example names the library it needs in `requirements`.
 * The buttons of a page are keys in `answers`, whose commands either update properties of the
 * widget or call one of its functions by name. The dates are reckoned once, when the module loads,
 * so the events lie around that day.
 */
import { wrapperRequirements } from '../../../shared/widgets/wrappers/requirements.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import type { Example } from '../example.ts';
import { ionPage, type Part } from './screen-of.ts';

/** Widgets that show the rows of a data map. */

const update = (obj: string, cnt: object): UiCommand => ({ obj, id: 'updateElement', cnt });
/**
 * Gathers the remaining arguments into an array, so a call with changeView and month sends
 * `params` as a list with the one entry month.
 */
const ask = (obj: string, id: string, ...params: unknown[]): UiCommand => ({ obj, id, cnt: { params } });
const button = (id: string, label: string): Part => ({ c: 'IonButton', id, label, events: ['onClick'] });

/**
 * Gives a moment relative to today, as a UTC string. The hour is local: at(0, 8) on a machine two
 * hours ahead of UTC ends in T06:00:00.000Z.
 */
const at = (days: number, hour: number): string => {
  const date = new Date();
  // A day past the end of the month rolls over: on 30 April, five days more make day 35, which
  // becomes 5 May.
  date.setDate(date.getDate() + days);
  date.setHours(hour, 0, 0, 0);
  return date.toISOString();
};
/**
 * Marks the two columns that hold dates; the other columns have no entry.
 */
const dates = { start: { dt: 'dt' }, end: { dt: 'dt' } };

/**
 * Rows must keep the order of `columns`, with null where an event has no end or no colour. The Row
 * button sends a single flat row under `data.data`, whereas the first load has a list of rows. Add
 * and Row both use the id 9, one as an object through addEvent and the other as a row.
 */
export const calendar: Example = {
  requirements: wrapperRequirements.Calendar,
  elements: [
    ionPage(
      'Calendar',
      [],
      [
        {
          c: 'Container',
          children: [
            button('week', 'Week'),
            button('month', 'Month'),
            button('add', 'Add'),
            button('row', 'Row'),
          ],
        },
        {
          c: 'Calendar',
          id: 'calendar',
          view: 'month',
          calendarOptions: { editable: true, lang: 'it', eventLimit: true },
          data: {
            columns: ['id', 'title', 'start', 'end', 'color'],
            schema: dates,
            data: [
              [1, 'Giro dei due laghi', at(0, 8), at(0, 13), null],
              [2, 'Assemblea', at(2, 21), null, 'tomato'],
              [3, 'Raduno', at(5, 9), at(7, 18), 'seagreen'],
            ],
          },
          events: ['onDayClick', 'onEventClick', 'onEventDrop', 'onEventResize'],
        },
      ],
    ),
  ],
  answers: {
    week: [ask('calendar', 'changeView', 'agendaWeek')],
    month: [ask('calendar', 'changeView', 'month')],
    add: [ask('calendar', 'addEvent', { id: 9, title: 'Aggiunto', start: at(1, 10) })],
    row: [update('calendar', { data: { data: [9, 'Dal server', at(1, 10), null, 'purple'] } })],
  },
};

/**
 * Used by the line chart and by the hosted chart, so a change here shows in both. The first column
 * holds the labels and the other two the numbers.
 */
const rides = {
  columns: ['Month', 'Rides', 'Riders'],
  events: ['onNavigate'],
  data: [
    ['May', 4, 31],
    ['June', 7, 52],
    ['July', 5, 40],
  ],
};

/**
 * The scatter chart has its own table of points, with the group, 0 or 1, in the third column. Bars
 * changes the type and also makes the vertical axis begin at zero, and August sends one flat row
 * in the column order of the shared table.
 */
export const chart: Example = {
  requirements: wrapperRequirements.ChartJs,
  elements: [
    ionPage(
      'Charts',
      [],
      [
        {
          c: 'Container',
          children: [button('bars', 'Bars'), button('pie', 'Pie'), button('august', 'August')],
        },
        {
          c: 'Container',
          children: [{ c: 'ChartJs', id: 'chart', type: 'line', data: rides, events: ['onClick'] }],
        },
        {
          c: 'ChartJs',
          style: { height: 'auto' },
          type: 'scatter',
          data: {
            columns: ['km', 'm', 'group'],
            data: [
              [12, 300, 0],
              [30, 900, 0],
              [45, 700, 1],
            ],
          },
        },
      ],
    ),
  ],
  answers: {
    bars: [
      update('chart', { type: 'bar', options: { scales: { yAxes: [{ ticks: { beginAtZero: true } }] } } }),
    ],
    pie: [update('chart', { type: 'pie' })],
    august: [update('chart', { data: { data: ['August', 2, 12] } })],
  },
};

/** Its library comes from the hosted service. */
export const hostedChart: Example = {
  requirements: wrapperRequirements.GoogleCharts,
  elements: [
    ionPage(
      'Hosted charts',
      [],
      [
        {
          c: 'GoogleCharts',
          type: 'ColumnChart',
          options: { title: 'Rides' },
          data: rides,
          style: { height: '300px' },
          events: ['onSelect', 'onError'],
        },
      ],
    ),
  ],
};
