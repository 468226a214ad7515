import { bridges, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import { convertDate } from './date-text.ts';

/** The phone's calendars. */

interface EventRecord {
  title?: string;
  location?: string;
  notes?: string;
  startDate?: unknown;
  endDate?: unknown;
  /** All else is the plugin's own. */
  [option: string]: unknown;
}

/** A mean year. */
const searchLength = 31_556_952_000;

const dateIfGiven = (value: unknown): Date | undefined => (value ? convertDate(value) : undefined);

/** What says which event is meant, in the plugin's order, and the rest. */
function parted(event?: EventRecord | null): [values: unknown[], options: Record<string, unknown>] {
  const { title, location, notes, startDate, endDate, ...options } = event ?? {};
  return [[title, location, notes, dateIfGiven(startDate), dateIfGiven(endDate)], options];
}

interface Access {
  read?: boolean;
  write?: boolean;
}
const accessName = ({ read, write }: Access): 'Read' | 'Write' | 'ReadWrite' =>
  write ? (read ? 'ReadWrite' : 'Write') : 'Read';

const commands = {
  listCalendars: () => phone.calendar.listCalendars(),
  createCalendar: ({ calendarName }) => phone.calendar.createCalendar(calendarName),
  deleteCalendar: ({ calendarName }) => phone.calendar.deleteCalendar(calendarName),
  openCalendar: ({ date }) => phone.calendar.openCalendar(convertDate(date)),
  hasPermission: (access: Access) => phone.calendar[`has${accessName(access)}Permission`](),
  requestPermission: (access: Access) => phone.calendar[`request${accessName(access)}Permission`](),
  listEventsInRange: ({ startDate, endDate }) =>
    phone.calendar.listEventsInRange(convertDate(startDate), convertDate(endDate)),
  findAllEventsInNamedCalendar: ({ calendarName }) =>
    phone.calendar.findAllEventsInNamedCalendar(calendarName),

  createEvent({ options }: { options?: EventRecord }) {
    const { title, location, notes, startDate, endDate, interactive, ...others } = options ?? {};
    const { recurrenceEndDate } = others; // an empty text means now, and null that there is no end
    if (recurrenceEndDate !== undefined && recurrenceEndDate !== null)
      others['recurrenceEndDate'] = convertDate(recurrenceEndDate);
    const create = interactive ? 'createEventInteractivelyWithOptions' : 'createEventWithOptions';
    const dates = [convertDate(startDate), convertDate(endDate)];
    return phone.calendar[create](title || 'New event', location ?? '', notes ?? '', ...dates, others);
  },
  findEvent({ options }: { options?: EventRecord }) {
    const [[title, location, notes, start, end], others] = parted(options);
    const until = end ?? new Date(Date.now() + searchLength);
    return phone.calendar.findEventWithOptions(
      ...[title, location, notes, start ?? new Date(), until, others],
    );
  },
  deleteEvent({ options }: { options?: EventRecord }) {
    const [event, { calendarName }] = parted(options);
    if (!calendarName) return phone.calendar.deleteEvent(...event);
    return phone.calendar.deleteEventFromNamedCalendar(...event, calendarName);
  },
  modifyEvent({ oldEvent, newEvent }: { oldEvent?: EventRecord; newEvent?: EventRecord }) {
    const [[before, oldOptions], [after, newOptions]] = [parted(oldEvent), parted(newEvent)];
    return phone.calendar.modifyEventWithOptions(...before, ...after, oldOptions, newOptions);
  },
} satisfies Commands<'calendar'>;
bridges['Calendar'] = { commands };
