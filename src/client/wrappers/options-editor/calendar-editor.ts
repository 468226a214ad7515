import type { Calendar } from '../calendar/calendar.ts';
import { catalogue } from '../calendar/defaults.ts';
import type { Subject, Tab } from './editor.ts';
import type { Options } from './option-rows.ts';

const tab = (id: string, text: string, options: Options): Tab => ({
  id,
  content: [text],
  catalogue: () => options,
});

const global = tab('calendar-options', 'Calendar options', catalogue.global);
const event = tab('event-options', 'Event options', catalogue.event);
const agenda = tab('agenda-options', 'Agenda options', catalogue.agenda);

/** The options of a calendar. */
export function calendarSubject(widget: Calendar): Subject {
  let tempCalendarOptions: Options = {};
  let tempEventsOptions: Options = {};
  let tempView: string | undefined;
  const view = (): string => tempView ?? widget.viewName ?? catalogue.global.defaultView;
  return {
    widget,
    product: 'FullCalendar',
    documentation: 'https://fullcalendar.io/docs/v3',
    holders: ['confirm-btn-div', 'cancel-btn-div'],
    sections: [
      ['header', 'General display'],
      ['defaultView', 'Views'],
      ['defaultDate', 'Current Date'],
      ['lang', 'Text/Time Customization'],
      ['selectable', 'Selection'],
      ['eventColor', 'Event Rendering'],
      ['editable', 'Event Dragging & Resizing'],
      ['allDaySlot', 'Agenda Options'],
    ],
    takesRecords: true,
    otherwise: 'above',
    tabs: () => [global, event, ...(/^agenda(Week|Day)$/.test(view()) ? [agenda] : [])],
    firstTab: () => global.id,
    firstTitle: () => '',
    valueOf(id, name) {
      if (id !== global.id) return tempEventsOptions[name] ?? widget.eventsOptions?.[name];
      return name === 'defaultView' ? view() : (tempCalendarOptions[name] ?? widget.calendarOptions?.[name]);
    },
    keep(id, name, value) {
      if (id !== global.id) tempEventsOptions[name] = value;
      else if (name === 'defaultView') tempView = String(value);
      else tempCalendarOptions[name] = value;
    },
    commit() {
      widget.calendarOptions = { ...widget.calendarOptions, ...tempCalendarOptions };
      widget.eventsOptions = { ...widget.eventsOptions, ...tempEventsOptions };
      widget.viewName = view();
      return [
        ['calendarOptions', JSON.stringify(widget.calendarOptions)],
        ['eventsOptions', JSON.stringify(widget.eventsOptions)],
        ['view', widget.viewName],
      ];
    },
    forget() {
      [tempCalendarOptions, tempEventsOptions, tempView] = [{}, {}, undefined];
    },
    cancel() {},
  };
}
