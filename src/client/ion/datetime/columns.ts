/** The wheels of a date picker, one for each part of the field's format. Pure. */

export type PartName = 'year' | 'month' | 'day' | 'ampm' | 'hour' | 'minute' | 'second';

export interface DateOption {
  text: string;
  /** What it stands for: January is 0, the first day 1, "am" 0. */
  number: number;
}

export interface Column {
  name: PartName;
  options: DateOption[];
  /** Its hours are those of half a day. */
  isHalf?: boolean;
}

/** What a language has to say. */
export interface DateWords {
  months: string[];
  monthsShort: string[];
  /** What a token such as "L" stands for. */
  longFormat(token: string): string | undefined;
}

const tokensOf: Record<PartName, string> = {
  year: 'Y YY YYYY',
  month: 'M Mo MM MMM MMMM',
  day: 'D Do DD DDD DDDo DDDD d do dd ddd dddd e E',
  ampm: 'A a',
  hour: 'H HH h hh k kk',
  minute: 'm mm',
  second: 's ss',
};
const names = new Map(
  Object.entries(tokensOf).flatMap(([name, tokens]) =>
    tokens.split(' ').map((token) => [token, name as PartName] as const),
  ),
);

export interface Choices {
  firstYear: number;
  lastYear: number;
  /** Minutes from one choice to the next. */
  step: number;
  words: DateWords;
}

export function columnsOf(format: string, choices: Choices): Column[] {
  const columns = tokensIn(format, choices.words).flatMap((token) => {
    const name = names.get(token);
    return name
      ? [{ name, ...(/^h/.test(token) && { isHalf: true }), options: optionsOf(name, token, choices) }]
      : [];
  });
  // A weekday beside the day's number is the same choice.
  return columns.filter(({ name }, place) => columns.findIndex((one) => one.name === name) === place);
}

function tokensIn(format: string, words: DateWords): string[] {
  const tokens = format.replace(/\[[^\]]*\]/g, ' ').split(/[^A-Za-z]+/);
  return tokens.flatMap((token) => {
    const long = token && words.longFormat(token);
    return long ? tokensIn(long, words) : [token];
  });
}

function optionsOf(
  name: PartName,
  token: string,
  { firstYear, lastYear, step, words }: Choices,
): DateOption[] {
  const length = token.length > 1 ? 2 : 1;
  const range = (first: number, last: number, by = 1): DateOption[] => {
    const count = Math.max(Math.floor((last - first) / by) + 1, 0);
    return Array.from({ length: count }, (_, place) => {
      const number = first + place * by;
      return { number, text: String(number).padStart(length, '0') };
    });
  };
  const listed = (texts: string[]): DateOption[] => texts.map((text, number) => ({ text, number }));
  switch (name) {
    case 'year': {
      const texts = (text: string): string => (token === 'YY' ? text.slice(-2) : text);
      return range(firstYear, lastYear).map(({ number }) => ({
        number,
        text: texts(String(number).padStart(4, '0')),
      }));
    }
    case 'month':
      if (token === 'MMM') return listed(words.monthsShort);
      if (token === 'MMMM') return listed(words.months);
      return range(1, 12).map(({ text, number }) => ({ text, number: number - 1 }));
    case 'day':
      return range(1, 31);
    case 'ampm':
      return listed(token === 'a' ? ['am', 'pm'] : ['AM', 'PM']);
    case 'hour':
      if (token.startsWith('k'))
        return range(1, 24).map(({ text, number }) => ({ text, number: number % 24 }));
      return range(0, token.startsWith('h') ? 11 : 23);
    case 'minute':
      return range(0, 59, step);
    case 'second':
      return range(0, 59);
  }
}

/** px that each column takes at least. */
export function widthsOf(columns: Column[]): number[] {
  const lengths = columns.map(({ options }) => Math.max(...options.map(({ text }) => text.length), 0));
  const [first = 0, second = 0, third = 0] = lengths;
  if (lengths.length === 2) return lengths.map(() => Math.max(first, second) * 16);
  if (lengths.length !== 3) return lengths.map((length) => length * 12);
  const outer = Math.max(first, third) * 16;
  return [outer, second * 16, outer];
}
