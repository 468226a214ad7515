import { encodeMarkup } from '../../shared/markup.ts';
import { settings } from '../settings.ts';

/** Puts into a letter or a form what the settings say of the club, in places such as "{club.name}". */
export const fillClub = (page: string): string =>
  page.replace(/\{club\.(\w+)\}/g, (place, what: string) =>
    encodeMarkup((settings.club as Record<string, string>)[what] ?? place),
  );

/**
 * Puts values in the places of names, in one pass: what a value holds is never taken for a name. Readers see every value
 * as it is, so what a browser or a mail program would take for markup is encoded.
 */
export function fillTemplate(template: string, names: readonly string[], values: readonly unknown[]): string {
  if (!names.length) return template;
  const byName = new Map(names.map((name, i) => [name, asSeen(String(values[i] ?? ''))]));
  const places = new RegExp(names.map((name) => name.replace(/\W/g, '\\$&')).join('|'), 'g');
  return template.replace(places, (name) => byName.get(name)!);
}

/** A text without markup stays as it is, also one like "a < b & c". */
function asSeen(value: string): string {
  if (!/<[a-z/!?]|&[#a-z]/i.test(value)) return value;
  return value
    .replace(/&(?=[#a-z])/gi, '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;');
}
