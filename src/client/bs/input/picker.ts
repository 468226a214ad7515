import jquery from 'jquery';
import '../../wrappers/jquery.ts';
import 'eonasdan-bootstrap-datetimepicker';
import type { Moment } from 'moment';

/** The library that shows a calendar or a clock at a text field. */

export interface Picker {
  /** Null while there is none. */
  date(): Moment | null;
  date(date: Date | null): void;
  /** The month that it opens with. */
  viewDate(date: Date): void;
  format(): string | false;
  format(format: string | false): void;
  options(options: object): void;
  show(): void;
  hide(): void;
  destroy(): void;
}

interface Plugin {
  datetimepicker(options: object): void;
  data(name: 'DateTimePicker'): Picker;
  on(event: 'dp.change', listener: (event: Change) => void): void;
}

/** The user has picked or typed a date, or cleared the field. */
export type Change = Event & { date: Moment | false };

export function attachPicker(
  node: HTMLInputElement,
  options: object,
  onChange: (event: Change) => void,
): Picker {
  const field = jquery(node) as Plugin;
  field.datetimepicker(options);
  field.on('dp.change', onChange);
  return field.data('DateTimePicker');
}
