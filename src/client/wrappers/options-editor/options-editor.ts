import type { Element } from '../../runtime/element/element.ts';
import { Client, widgetClass } from '../../runtime/namespace.ts';
import type { Calendar } from '../calendar/calendar.ts';
import type { ChartJs } from '../chart/chart-js.ts';
import { calendarSubject } from './calendar-editor.ts';
import { chartSubject } from './chart-editor.ts';
import { OptionsEditor } from './editor.ts';

/** Opens the editor for a calendar or a chart. A page shows one at a time. */
export function editOptions(widget: Element): void {
  if (document.getElementById('widget-editor-overlay')) return;
  const calendars = widgetClass('Calendar');
  const isCalendar = calendars !== undefined && widget instanceof calendars;
  let editor: OptionsEditor;
  const subject = isCalendar
    ? calendarSubject(widget as Calendar)
    : chartSubject(widget as ChartJs, () => editor);
  editor = new OptionsEditor(subject);
}
Object.assign(Client, { editOptions });
