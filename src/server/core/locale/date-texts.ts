import type { Conversion } from './convert.ts';

/** The patterns in which dates are read and written. */

/** Characters of a text that can belong to a date. The library that reads dates takes seconds for a long text. */
export const mostInDate = 100;

/** A session's own patterns. */
export interface DateFormats {
  dateFormat: string;
  timeFormat: string;
}

/** Times of day lie on this day. */
const firstDay = '1970-01-01';

/** The instant of a text that a session has written. */
export function writtenInstant(text: string): Date | undefined {
  const date = new Date(text);
  return !Number.isNaN(date.getTime()) && date.toISOString() === text ? date : undefined;
}

/** The text and the patterns with which the text of a date or a time is read. */
export function readingOf(
  text: string,
  { dstDT, format }: Conversion,
  { dateFormat, timeFormat }: DateFormats,
): { text: string; patterns: string[] } {
  const patterns = format ? [format].flat() : patternsOf(text, dstDT, dateFormat, timeFormat);
  if (dstDT !== 'ti') return { text, patterns };
  return {
    text: text.startsWith(firstDay) ? text : `${firstDay} ${text}`,
    patterns: patterns.map((pattern) =>
      pattern.startsWith('YYYY-MM-DD') ? pattern : `YYYY-MM-DD ${pattern}`,
    ),
  };
}

function patternsOf(text: string, wanted: string | undefined, date: string, time: string): string[] {
  if (wanted === 'da') return ['YYYY-MM-DD', date];
  if (wanted === 'ti') return ['HH:mm:ss.SSS', 'HH:mm:ss', 'HH:mm', time];
  // Where the text has no fraction of a second, the hours of its zone would be taken for one.
  return [`YYYY-MM-DDTHH:mm:ss${text.includes('.') ? '.SSS' : ''}Z`, `${date} ${time}`];
}

/** How the text of a date is written; nothing stands for the library's own pattern. */
export function writingOf({ srcDT, format }: Conversion): string | undefined {
  if (format) return [format].flat()[0];
  return srcDT === 'da' ? 'YYYY-MM-DD' : srcDT === 'ti' ? 'HH:mm:ss.SSS' : undefined;
}
