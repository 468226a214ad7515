import moment from 'moment-timezone';
import { App, publish } from '../namespace.ts';
import type { Session } from '../session/session.ts';
import { compareValues } from './compare.ts';
import { convertValue, type Conversion } from './convert.ts';
import { mostInDate, readingOf, writingOf, writtenInstant } from './date-texts.ts';
import { knownLanguage, knownZone } from './languages.ts';

/** Time zone, language and formats of a session: its dates, and the conversion of its values. */
export class Locale {
  readonly app: Session;
  private zone = '';
  /** The language's pattern for a date in digits, as "DD/MM/YYYY". */
  dateFormat = '';
  /** The language's pattern for a time with seconds. */
  timeFormat = '';
  /** The date library's name of the language; absent until one is set. */
  declare language?: string;

  constructor(app: Session) {
    this.app = app;
  }

  /** Clients name it, so it takes only a name that the library knows. Without one, dates are in UTC. */
  get timeZone(): string {
    return this.zone;
  }
  set timeZone(name: string) {
    this.zone = knownZone(name);
  }

  setLanguage(language?: string): void {
    this.language = knownLanguage(language);
    const data = moment.localeData(this.language);
    this.dateFormat = data.longDateFormat('L');
    this.timeFormat = data.longDateFormat('LTS');
  }

  /** A date of the date library, made of its arguments, in the session's time zone and language. */
  moment(...args: unknown[]): moment.Moment {
    const make = moment.tz as unknown as (...args: unknown[]) => moment.Moment;
    const date = make(...args, this.zone);
    return this.language ? date.locale(this.language) : date;
  }
  now(): moment.Moment {
    return this.moment();
  }
  /** The start of the current day. */
  today(): moment.Moment {
    const now = this.now();
    return this.moment([now.year(), now.month(), now.date()]);
  }
  /** The current time of day, on 1 January 1970. */
  time(): moment.Moment {
    return this.now().year(1970).month(0).date(1);
  }

  /** The value in another datatype; null when it has no such form. */
  convertValue(value: unknown, options: Conversion): unknown {
    return convertValue(value, options, {
      read: (text, how) => this.readDate(text, how),
      write: (date, how) => this.writeDate(date, how),
    });
  }
  private readDate(given: string, options: Conversion): Date | null {
    const { dstDT, format } = options;
    const start = given.slice(0, mostInDate);
    // A phone gets lists of thousands. If the library read their usual and empty dates, too, the page would stand still for long.
    if (!start && dstDT !== 'ti') return null;
    const instant = dstDT === 'dt' && !format ? writtenInstant(start) : undefined;
    if (instant) return instant;
    const { text, patterns } = readingOf(start, options, this);
    const date = this.language ? this.moment(text, patterns, this.language) : this.moment(text, patterns);
    return date.isValid() ? date.toDate() : null;
  }
  private writeDate(date: Date, options: Conversion): string {
    if (options.srcDT === 'dt' && !options.format) return date.toISOString();
    return this.moment(date).format(writingOf(options));
  }

  static compareValues = compareValues;
}
publish('Locale', Locale);
App['moment'] = moment;
