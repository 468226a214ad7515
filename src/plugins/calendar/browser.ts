import { emulations } from '../../shared/bridge/emulation.ts';
import { answering, list, text, yes, type Answers } from '../fixed-answers.ts';

emulations['Calendar'] = answering({
  listCalendars: list,
  createCalendar: text,
  deleteCalendar: text,
  openCalendar: text,
  hasPermission: yes,
  requestPermission: yes,
  listEventsInRange: list,
  findAllEventsInNamedCalendar: list,
  createEvent: text,
  findEvent: list,
  deleteEvent: text,
  modifyEvent: text,
} satisfies Answers<'calendar'>);
