/** How an option is shown to the designer. Pure. */

export type Options = Record<string, unknown>;

/** Part of an option's name, and the title above the options from there on. */
export type Sections = readonly (readonly [key: string, title: string])[];

export type RowKind = 'colour' | 'record' | 'lines' | 'check' | 'text';

export const titleOf = (name: string, sections: Sections): string | undefined =>
  sections.find(([key]) => name.includes(key))?.[1];

/** @param takesRecords false where options that are records, lists or functions are left out: those have no kind */
export function kindOf(name: string, value: unknown, takesRecords: boolean): RowKind | undefined {
  const isRecord = typeof value === 'object' && value !== null;
  const isCode = typeof value === 'function' || String(value).includes('function');
  if (!takesRecords && (isRecord || isCode)) return undefined;
  if (/color/i.test(name) && value !== null) return 'colour';
  if (isRecord) return 'record';
  if (!takesRecords && name.includes('legend')) return 'lines';
  return typeof value === 'boolean' ? 'check' : 'text';
}

/** What was typed, as the library takes it: it reckons with its numbers, and "1" + 7 would be "17". */
export const typedAs = (text: string, like: unknown): unknown =>
  typeof like === 'number' && text.trim() !== '' && !Number.isNaN(Number(text)) ? Number(text) : text;

export const isNumeric = (value: unknown): boolean => !Number.isNaN(Number(value));
