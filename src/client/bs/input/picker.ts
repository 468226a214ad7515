import jquery from 'jquery';
import moment, { type Moment } from 'moment';
import '../../wrappers/jquery.ts';
import 'eonasdan-bootstrap-datetimepicker';
import { readDate, readTyped, shownFormat, writeDate } from './date-text.ts';

/** What the library does at a field. */
interface Library {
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
  data(name: 'DateTimePicker'): Library;
  on(event: 'dp.change', listener: (event: Change) => void): void;
  on(event: 'keydown', listener: (event: Key) => void): void;
}

/** The user has picked or typed a date, or cleared the field. */
type Change = Event & { date: Moment | false };

type Key = KeyboardEvent & { isImmediatePropagationStopped: () => boolean };

/** The keys that move the date. With the others the user writes in the field, sends its form or leaves it. */
const calendarKeys = new Set(['ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Control', ' ']);

/** A calendar or a clock at a text field. */
export class Picker {
  /** What the date says to the server side. */
  value = '';
  private type: unknown;
  private readonly library: Library;
  private readonly field: HTMLInputElement;
  /** The date is not the user's. */
  private isQuiet = false;

  constructor(field: HTMLInputElement, type: unknown, onPick: (event: Event) => void) {
    this.field = field;
    this.type = type;
    field.type = 'text';
    field.addEventListener('focus', () => this.beginToday()); // before the library hears it, and opens
    field.addEventListener('click', () => this.show()); // it may be closed, with the user still in the field
    field.addEventListener('keydown', (event) => this.onKey(event));
    const plugin = jquery(field) as Plugin;
    plugin.on('keydown', (event) => {
      // The library hears no more of it, but all others do.
      if (!calendarKeys.has(event.key)) event.isImmediatePropagationStopped = () => true;
    });
    plugin.datetimepicker({
      useCurrent: false,
      locale: moment.locale(),
      format: shownFormat(type) ?? false,
      parseInputDate: (given: string | Date | Moment) => this.parse(given),
    });
    this.library = plugin.data('DateTimePicker');
    plugin.on('dp.change', (event) => {
      const value = writeDate(event.date ? event.date.toDate() : undefined, this.type);
      if (this.isQuiet || value === this.value) return; // the library has read again what it shows
      this.value = value;
      onPick(event);
    });
  }

  /** Options name dates as the server side does, and users type them as they like. */
  private parse(given: string | Date | Moment): Moment {
    if (typeof given !== 'string') return moment(given);
    return moment(readTyped(given, this.type, this.format()) ?? NaN);
  }
  /** How dates are shown. */
  private format(): string | false {
    return this.library?.format() ?? shownFormat(this.type) ?? false;
  }
  private quietly(code: () => void): void {
    this.isQuiet = true;
    try {
      code();
    } finally {
      this.isQuiet = false;
    }
  }

  setType(type: unknown): void {
    this.type = type;
    this.quietly(() => this.library.format(shownFormat(type) ?? false));
  }
  /** The library's own options. It throws at those that it doesn't know. */
  setOptions(options: object): void {
    this.quietly(() => this.library.options(options));
  }
  /** Shows a date of the server side, or nothing when it is none. */
  setDate(given: unknown, mask?: (text: string) => string): void {
    const date = readDate(given, this.type, this.format());
    this.value = writeDate(date, this.type);
    this.quietly(() => {
      this.library.date(date ?? null);
      if (!mask) return;
      const text = mask(this.field.value);
      this.library.date(null); // or it would show the date when somebody goes to the field
      this.field.value = text;
    });
  }

  private onKey(event: KeyboardEvent): void {
    const isOpen = this.field.parentNode?.querySelectorAll(
      ':scope > .bootstrap-datetimepicker-widget',
    ).length;
    if (!isOpen || (event.key !== 'Escape' && event.key !== 'Enter')) return;
    const { field } = this;
    field.blur = () => {}; // the library would take the user out of the field
    this.hide();
    Reflect.deleteProperty(field, 'blur');
    if (event.key === 'Enter') return;
    event.preventDefault();
    event.stopPropagation(); // a dialog around the field stays open
  }

  show(): void {
    this.beginToday();
    this.library.show();
  }
  hide(): void {
    this.library.hide();
  }
  end(): void {
    this.library.destroy();
  }
  /** An empty field would open where the last date was. */
  private beginToday(): void {
    if (!this.library.date()) this.library.viewDate(new Date());
  }
}
