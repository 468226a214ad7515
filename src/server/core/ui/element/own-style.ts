import type { Style } from '../../../../shared/widgets/common.ts';
import { intercept, rawOf } from '../observe/interception.ts';
import { RemElem } from '../rem-elem.ts';
import { handleNames } from './style-parameters.ts';

/**
 * An element's style entries. They stand behind symbols, because the style is no property like the others: it is
 * observed by itself, and whoever goes over the properties would meet it among the values.
 */
const own = Symbol('entries');
const shown = Symbol('style');

interface Styled {
  [own]: Record<string, unknown>;
  /** The entries as the app gets them. Made when it asks: most styles stay as they were defined. */
  [shown]?: Style;
}

/** The entries themselves, whose changes nobody notices. */
export const entriesOf = (element: object): Record<string, unknown> => (element as Styled)[own];

export function giveStyle(element: object, entries: Record<string, unknown>): void {
  (element as Styled)[own] = entries;
}

export function styleOf(element: RemElem): Style {
  const styled = rawOf(element) as RemElem & Styled;
  if (!RemElem.useProxy) return styled[own] as Style;
  return (styled[shown] ??= intercept(styled[own], element) as Style);
}

/** Puts a whole style in place of the old one, entry by entry: so it is noticed, and stays a record of entries. */
export function replaceStyle(element: RemElem, given: unknown): void {
  const style = element.style as Record<string, unknown>;
  const entries = { ...parsedStyle(given) };
  handleNames(element.app, entries);
  for (const name in style) if (!(name in entries)) style[name] = '';
  Object.assign(style, entries);
}

/** A style as a record, or as its JSON text; a text that does not parse is no style. */
export function parsedStyle(style: unknown): Record<string, unknown> {
  if (typeof style === 'object') return (style ?? {}) as Record<string, unknown>;
  if (!style) return {};
  try {
    return JSON.parse(String(style)) as Record<string, unknown>;
  } catch {
    return {};
  }
}
