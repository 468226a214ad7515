import { ItemTypeMap } from './types.ts';

/** What keeps items out of a trace, so that a runaway app floods neither the trace's reader nor the disk. */

const { ENTERMETH, EXCEPTION, EXITMETH, INFO, LOG, QUERY, QUERYRES, WARNING, WATCH } = ItemTypeMap;

/** Kinds that a trace to file takes always, and those that it takes when statements are wanted. */
const kept = new Set<string | undefined>([LOG, EXCEPTION, WARNING]);
const statements = new Set<string | undefined>([QUERY, QUERYRES]);

export const goesToFile = (type: string | undefined, withStatements: boolean): boolean =>
  kept.has(type) || (withStatements && statements.has(type));

/** Kinds that follow the code step by step. */
export const isDetail = (type: string | undefined): boolean =>
  type === undefined || type === ENTERMETH || type === EXITMETH;

/** Kinds whose parameters count as such a detail. */
export const hasDetailedParameters = (type: string | undefined): boolean => isDetail(type) || type === INFO;

/** Kinds whose long texts stay whole in their parameters. */
export const keepsTexts = (type: string | undefined): boolean =>
  type === EXCEPTION || type === WARNING || statements.has(type);

// ---- At most so many items a second ----

export type Rated = 'log' | 'watch' | 'exception' | 'query';

/** Which kinds are wanted; a kind that comes too often is switched off. */
export type RateFilter = { [R in Rated]?: boolean };

/** How many items have come since a time. */
export interface RateWindow {
  last: number;
  num: number;
}

const rates: Record<string, Rated | undefined> = {
  [LOG]: 'log',
  [WATCH]: 'watch',
  [EXCEPTION]: 'exception',
  [QUERY]: 'query',
  [QUERYRES]: 'query',
};
export const ratedAs = (type: string | undefined): Rated | undefined => rates[type ?? ''];

const limits: Record<Rated, number> = { log: 1000, watch: 1000, exception: 1000, query: 100 };

export const stopTexts: Record<Rated, string> = {
  log: 'Too many logs... LOG stopped',
  watch: 'Too many watches... WATCH log stopped',
  exception: 'Too many exceptions... EXCEPTION log stopped',
  query: 'Too many queries... QUERY log stopped',
};

/** Counts an item; true when it is one too many for this second. */
export function isTooMany(windows: { [R in Rated]?: RateWindow }, rated: Rated, now: number): boolean {
  const window = windows[rated];
  if (!window || now - window.last >= 1000) {
    windows[rated] = { last: now, num: window ? 0 : 1 };
    return false;
  }
  return ++window.num > limits[rated];
}

// ---- Which sessions are written to disk ----

/** The filter is a list of texts with commas between them: a session passes whose name has one of them in it. */
export function passesFilter(name: string, filter: string | undefined): boolean {
  if (!filter) return true;
  const lower = name.toLowerCase();
  return filter
    .toLowerCase()
    .split(',')
    .some((piece) => lower.includes(piece));
}
