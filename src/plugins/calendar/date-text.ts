const isoForm = /^(\d{4})(?:-(\d\d)(?:-(\d\d)(T\d\d:\d\d(?::\d\d(?:\.\d{3})?)?(?:Z|[+-]\d\d:\d\d)?)?)?)?$/;

/**
 * A date that an app has given as a date, as milliseconds since 1970 or as an ISO text, with "T" or another character before
 * the time. A text with a time but no zone is meant as the phone's clock shows it. Whatever else comes means now: browsers
 * would read many texts, and some of them as a wrong day.
 */
export function convertDate(value: unknown): Date {
  const date = value instanceof Date || typeof value === 'number' ? new Date(value) : readText(value);
  return value && date && !Number.isNaN(date.getTime()) ? date : new Date();
}

function readText(value: unknown): Date | undefined {
  if (typeof value !== 'string') return undefined;
  const text = isoForm.test(value) ? value : value.replace(/^(.{10})./, '$1T');
  const [, year, month = 1, day = 1] = isoForm.exec(text) ?? [];
  // Browsers take the 31st of February for a day of March.
  const isDay = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day))).getUTCDate() === Number(day);
  return isDay ? new Date(text) : undefined;
}
