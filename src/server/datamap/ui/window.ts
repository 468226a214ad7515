import { run, type Waiting } from '../../../shared/coroutine.ts';
import type { AnyMap } from '../datamap.ts';
import { PagingModes } from '../paging.ts';
import type { DataRow } from '../row.ts';
import type { CloneMap, RowElementEntry } from './bindings.ts';

/**
 * Lists of any length: only the rows near those in view have elements. The client says which it needs; elements of rows that
 * have left the window go on to those that come in.
 */

export interface Window {
  start: number;
  /** The row behind the last one. */
  end: number;
}

/** What a client has asked for, as rows that there are; nothing for anything else. */
export function readWindow(start: unknown, end: unknown, count: number): Window | undefined {
  if (!Number.isSafeInteger(start) || !Number.isSafeInteger(end)) return undefined;
  const [first, last] = [start as number, end as number];
  const cut = (place: number): number => Math.min(Math.max(place, 0), count);
  return last < first ? undefined : { start: cut(first), end: cut(last) };
}

/** Makes a window at least so wide, on both sides alike, within the rows. */
export function widen({ start, end }: Window, width: number, count: number): Window {
  const missing = Math.min(width, count) - (end - start);
  if (missing <= 0) return { start, end };
  const first = Math.min(Math.max(start - Math.floor(missing / 2), 0), count - (end - start) - missing);
  return { start: first, end: first + (end - start) + missing };
}

/** Answers the newest request; those that it overtakes while their rows load are dropped. */
export function requestWindow(map: AnyMap, start: unknown, end: unknown): void {
  const count = map.uiRows.length as number;
  const asked = readWindow(start, end, count);
  if (!asked || !map.useWindow) return;
  const request = (map.lastMissingRecordRequest = `${String(start)}|${String(end)}`);
  // All clients of a session share the list, so each gets as much as the one that needs most.
  map.maxWindowSize = Math.max(map.maxWindowSize ?? 0, asked.end - asked.start);
  const window = widen(asked, Math.max(map.maxWindowSize, map.pageSize), count);
  run(loadWindow(map, window), (_, error) => {
    if (error || map.lastMissingRecordRequest !== request) return; // `onError` has heard of a failed load
    map.lastMissingRecordRequest = undefined;
    moveWindow(map, window);
  });
}

function* loadWindow(map: AnyMap, { start, end }: Window): Waiting<void> {
  if (map.dataPagingMode === PagingModes.none || !end) return;
  const { dataPageSize } = map;
  // At the end of a list that does not know its length, this is the page behind it.
  const last = Math.floor(end / dataPageSize);
  const known = Math.min(map.dataEnd, map.dataPagingPreCount ? map.uiRows.length : Infinity);
  yield* map.loadPages(
    Math.floor(start / dataPageSize),
    last * dataPageSize < known ? last : Math.ceil(known / dataPageSize) - 1,
  );
}

function moveWindow(map: AnyMap, { start, end }: Window): void {
  const { uiCache, uiRecycleBin, uiStart = 0 } = map;
  const cache: (RowElementEntry | undefined)[] = Array.from({ length: end - start }, (_, i) => {
    const place = start + i - uiStart;
    const entry = uiCache[place];
    if (entry) uiCache[place] = undefined;
    return entry;
  });
  for (const entry of uiCache) if (entry) uiRecycleBin.push(released(entry));
  map.uiCache = cache;
  map.uiStart = start;
  map.uiEnd = end;
  cache.forEach((kept, i) => {
    const row = map.uiRows[start + i] as DataRow | undefined;
    if (!row) {
      if (kept) uiRecycleBin.push(released(kept)); // the page of its new row is not loaded
      cache[i] = undefined;
      return;
    }
    const entry = kept ?? uiRecycleBin.pop() ?? newEntry(map);
    cache[i] = entry;
    const isShown = row.uiProps.entry === entry;
    if (!isShown) released(entry, true);
    if (!isShown || (entry.element as { rownum?: number }).rownum !== start + i) {
      row.attachElement(entry, start + i);
    }
  });
}

/** Takes the element off the row that shows in it. */
function released(entry: RowElementEntry, keepVisible = false): RowElementEntry {
  if (entry.row?.uiProps.entry === entry) entry.row.detachElement(keepVisible);
  return entry;
}

function newEntry(map: AnyMap): RowElementEntry {
  const copies: CloneMap = {};
  return { element: map.template!.clone(copies, map.view), map: copies, append: true };
}

// ---- The current row ----

type Move = (position: number, columns: number, rows: number, count: number) => number;

const moves: Readonly<Record<string, Move>> = {
  prev: (position) => position - 1,
  next: (position) => position + 1,
  pageup: (position, columns, rows) => position - columns * rows,
  pagedown: (position, columns, rows) => position + columns * rows,
  first: () => 0,
  last: (_position, _columns, _rows, count) => count - 1,
  up: (position, columns) => position - columns,
  down: (position, columns) => position + columns,
};

const countOf = (value: unknown): number => (Number.isSafeInteger(value) ? (value as number) : 1);

/** Follows a key in a list, or a click on the point of a chart. */
export function navigate(
  map: AnyMap,
  command: string,
  columns: unknown,
  rows: unknown,
  position: unknown,
): void {
  if (command === 'goToPos') map.position = position;
  else if (Object.hasOwn(moves, command)) {
    const present = map.position ?? 0;
    map.position = moves[command]!(present, countOf(columns), countOf(rows), map.uiRows.length);
  }
}
