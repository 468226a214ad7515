import { Calendar, locale } from 'fullcalendar/dist/fullcalendar.min.js';
import jquery from 'jquery';
import type { LibraryOptions } from '../../ui/library-options.ts';
import { languages, newNames } from './defaults.ts';

export type {
  Calendar as LibraryCalendar,
  LibraryEvent,
  LibraryPress,
} from 'fullcalendar/dist/fullcalendar.min.js';

for (const [code, texts] of Object.entries(languages)) locale(code, texts);
locale('en');

/** Makes the library's calendar in a node. One that it refuses leaves nothing there. */
export function makeCalendar(node: HTMLElement, given: LibraryOptions, callbacks: LibraryOptions): Calendar {
  const options: LibraryOptions = { timezone: 'local' };
  for (const [name, value] of Object.entries(given)) {
    options[Object.hasOwn(newNames, name) ? newNames[name]! : name] = value;
  }
  const calendar = new Calendar(jquery(node), { ...options, ...callbacks });
  try {
    calendar.render();
  } catch (error) {
    release(node, calendar);
    throw error;
  }
  return calendar;
}

/** A calendar that has failed on its way can't be released by the library itself. */
function release(node: HTMLElement, calendar: Calendar): void {
  try {
    calendar.destroy();
  } catch {
    node.replaceChildren();
    node.removeAttribute('class');
  }
}
