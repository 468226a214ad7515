import { isGiven } from '../ui/is-given.ts';

/** The entries of an index bar. Pure. */

/** Those that are listed, then all from the one bound to the other. */
export function entriesOf(list: unknown, min?: string | number, max?: string | number): string[] {
  const entries = [...((list ?? '') as Iterable<unknown>)].map(String);
  if (!isGiven(min) || !isGiven(max)) return entries;
  const [from, to] = [min, max].map((bound) => Number.parseInt(String(bound), 10)) as [number, number];
  const isNumeric = !Number.isNaN(from);
  const [first, last] = isNumeric ? [from, to] : [String(min).charCodeAt(0), String(max).charCodeAt(0)];
  for (let at = first; at <= last; at++) entries.push(isNumeric ? String(at) : String.fromCharCode(at));
  return entries;
}
