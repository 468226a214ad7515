/** What a select's value says about its options. Several values are one text, joined by commas. */

export interface Option {
  text: string;
  value: unknown;
}

export const entriesOf = (value: string, multiple?: boolean): string[] =>
  multiple ? value.split(',') : [value];

/** A number matches every way to write it. */
export const matches = ({ value }: Option, entry: string): boolean =>
  typeof value === 'number' ? Number(entry) === value : String(value ?? '') === entry;

export const chosenOf = (options: Option[], entries: string[]): Option[] =>
  options.filter((option) => entries.some((entry) => matches(option, entry)));

const separator = ', ';

export const textOf = (chosen: Option[]): string => chosen.map(({ text }) => text).join(separator);

/** A piece of the shown text, and the part of the value that goes with it. */
export interface Chip {
  text: string;
  entry: string;
}

/** The pieces follow the options, the value its own order. A text with a comma gives two pieces that stand for one entry. */
export function chipsOf(options: Option[], entries: string[], shown: string): Chip[] {
  const texts = shown ? shown.split(separator) : [];
  const owners = chosenOf(options, entries).flatMap((option) => {
    const entry = entries.find((one) => matches(option, one))!;
    return option.text.split(separator).map(() => entry);
  });
  // A text that the server has set before the options came says nothing but its order.
  const known = owners.length === texts.length ? owners : entries;
  return texts.map((text, place) => ({ text, entry: known[place] ?? '' }));
}

export const without = (entries: string[], entry: string): string =>
  entries.filter((one) => one !== entry).join(',');
