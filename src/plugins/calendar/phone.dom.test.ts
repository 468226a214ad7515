import { expect, test } from 'vitest';
import { PhoneApp } from '../../../test/setup/phone-app.ts';
import { failure, PluginRecorder } from '../../../test/setup/plugin-recorder.ts';
import './phone.ts';

const phone = new PluginRecorder('plugins.calendar');

const [day, at, now] = [new Date(Date.UTC(2016, 4, 12)), new Date(2016, 4, 12, 9), expect.any(Date)];
const ride = { title: 'Giro', notes: 'n', startDate: '2016-05-12 09:00', url: 'u' };
const none = undefined;

const cases: [command: string, params: object, call: unknown[]][] = [
  ['listCalendars', {}, ['listCalendars']],
  ['createCalendar', { calendarName: 'Club' }, ['createCalendar', 'Club']],
  ['deleteCalendar', { calendarName: 'Club' }, ['deleteCalendar', 'Club']],
  ['findAllEventsInNamedCalendar', { calendarName: 'C' }, ['findAllEventsInNamedCalendar', 'C']],
  ['openCalendar', { date: '2016-05-12' }, ['openCalendar', day]],
  ['listEventsInRange', { startDate: day }, ['listEventsInRange', day, now]],
  ['hasPermission', {}, ['hasReadPermission']],
  ['hasPermission', { read: true, write: true }, ['hasReadWritePermission']],
  ['requestPermission', { write: true }, ['requestWritePermission']],
  ['createEvent', {}, ['createEventWithOptions', 'New event', '', '', now, now, {}]],
  [
    'createEvent',
    { options: { ...ride, interactive: true, recurrenceEndDate: '2016-05-12' } },
    ['createEventInteractivelyWithOptions', 'Giro', '', 'n', at, now, { url: 'u', recurrenceEndDate: day }],
  ],
  [
    'findEvent',
    { options: { ...ride, recurrenceEndDate: 'x' } },
    ['findEventWithOptions', 'Giro', none, 'n', at, now, { url: 'u', recurrenceEndDate: 'x' }],
  ],
  ['deleteEvent', { options: { ...ride, endDate: day } }, ['deleteEvent', 'Giro', none, 'n', at, day]],
  [
    'deleteEvent',
    { options: { startDate: day, endDate: day, calendarName: 'C' } },
    ['deleteEventFromNamedCalendar', none, none, none, day, day, 'C'],
  ],
  [
    'modifyEvent',
    { oldEvent: { ...ride, endDate: day }, newEvent: { endDate: day, id: 3 } },
    [
      ...['modifyEventWithOptions', 'Giro', none, 'n', at, day],
      ...[none, none, none, none, day, { url: 'u' }, { id: 3 }],
    ],
  ],
];
test.each(cases)('%s %j', async (command, params, call) => {
  const app = new PhoneApp();
  expect(await app.ask('calendar', command, params)).toEqual({ result: call[0] });
  expect(phone.taken()).toEqual([call]);
  phone.answers[call[0] as string] = failure('Not allowed');
  expect(await app.ask('calendar', command, params)).toEqual({ error: 'Not allowed' });
  phone.taken();
  phone.answers = {};
});

test('who looks for events without an end looks a year ahead', async () => {
  await new PhoneApp().ask('calendar', 'findEvent');
  const [[, , , , from, to]] = phone.taken() as [[...any[]]];
  expect(Math.round((to - from) / 86_400_000)).toBe(365);
});

test('an event without its dates is neither deleted nor changed', async () => {
  const app = new PhoneApp();
  for (const [command, params] of [
    ['deleteEvent', { options: ride }],
    ['deleteEvent', { options: { calendarName: 'C' } }],
    ['modifyEvent', { newEvent: ride }],
  ] as const) {
    expect(await app.ask('calendar', command, params)).toHaveProperty('error');
  }
  expect(phone.taken()).toEqual([]);
});
