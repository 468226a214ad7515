/** The regional settings of a phone, which its web view knows. */

const sunday = Date.UTC(2023, 0, 1);
const day = 86_400_000;

interface Week {
  /** From 1, Monday, to 7. */
  firstDay: number;
}

/** How numbers are written; `pattern` has the form "#,##0.###". */
function numberPattern(locale: string, fraction: number): Record<string, unknown> {
  const parts = new Intl.NumberFormat(locale, { minimumFractionDigits: 1 }).formatToParts(12345.5);
  const find = (type: string): string => parts.find((part) => part.type === type)?.value ?? '';
  const pattern = `#,##0.${'#'.repeat(fraction)}`;
  return {
    pattern,
    symbol: '',
    fraction,
    rounding: 0,
    positive: '',
    negative: '-',
    decimal: find('decimal'),
    grouping: find('group'),
  };
}

export function region(locale = navigator.language, now = new Date()): Record<string, unknown> {
  const names = (options: Intl.DateTimeFormatOptions, dates: number[]): string[] => {
    const format = new Intl.DateTimeFormat(locale, { ...options, timeZone: 'UTC' });
    return dates.map((date) => format.format(date));
  };
  const dayNames = names(
    { weekday: 'long' },
    Array.from({ length: 7 }, (_, i) => sunday + i * day),
  );
  const monthNames = names(
    { month: 'long' },
    Array.from({ length: 12 }, (_, i) => Date.UTC(2023, i, 1)),
  );
  const place = new Intl.Locale(locale) as { weekInfo?: Week; getWeekInfo?(): Week };
  const { firstDay } = place.getWeekInfo?.() ?? place.weekInfo ?? { firstDay: 1 };
  const zone = new Intl.DateTimeFormat(locale, { timeZoneName: 'short' }).formatToParts(now);
  const winter = Math.max(...[0, 6].map((month) => new Date(now.getFullYear(), month).getTimezoneOffset()));
  return {
    language: locale,
    locale,
    currencyPattern: numberPattern(locale, 2),
    monthNames,
    dayNames,
    timezone: zone.find(({ type }) => type === 'timeZoneName')?.value,
    firstDayOfWeek: dayNames[firstDay % 7],
    numberPattern: numberPattern(locale, 3),
    isDayLightSavingTime: now.getTimezoneOffset() < winter,
  };
}
