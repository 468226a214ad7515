import type { Waiting } from '../../coroutine.ts';
import type { Common } from '../common.ts';
import type { LibraryOptions } from './gmap.ts';

export type CalendarView = 'month' | 'basicWeek' | 'basicDay' | 'agendaWeek' | 'agendaDay';

/**
 * An event of a calendar. A data map with columns of these names fills the calendar; what else the calendar library knows of
 * an event, such as `color`, may stand in further ones. Of whole days the end is the first day after them.
 */
export interface CalendarEvent {
  id?: string | number;
  title: string;
  start: Date | string;
  end?: Date | string | null;
  [member: string]: unknown;
}

/** Shows rows as events. */
export interface Calendar extends Common {
  /** Options of the calendar library, as a record or its JSON text. */
  calendarOptions: LibraryOptions | string;
  /** The same for its events. */
  eventsOptions: LibraryOptions | string;
  viewName: CalendarView;
  currentDate: Date | string;
}

export interface CalendarOperations {
  prev(): void;
  next(): void;
  prevYear(): void;
  nextYear(): void;
  today(): void;
  changeView(name: CalendarView): void;
  /** Also inserts a row. */
  addEvent(event: CalendarEvent): void;
  /** Also changes the row with that id. */
  updateEvent(id: string | number, event: Partial<CalendarEvent>): void;
  /** Also removes the row. Without an id only the screen is emptied. */
  removeEvents(id?: string | number): void;
  searchEvents(
    filter?: Partial<Pick<CalendarEvent, 'id' | 'title' | 'start' | 'end'>>,
  ): Waiting<CalendarEvent[]>;
}

/** What "onEventDrop" tells of the event in `event`; "onEventResize" only the id and the end. Dates are written as in the row. */
export interface MovedEvent {
  id: string | number;
  title?: string;
  start?: string;
  end?: string | null;
}
