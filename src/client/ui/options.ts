import type { ValueListEntry } from '../../shared/value-list.ts';
import type { RowDataUpdate, RowReset, RowValues } from '../../shared/wire/row-data.ts';

/** The choices that a widget offers: from a fixed list, or from the rows of a data map. Pure. */

export type Option = ValueListEntry;

/** The place of each part of an option in a row; what no column gives is left out. */
interface Columns {
  v: number;
  n: number;
  src?: number;
  d?: number;
  s?: number;
}

const meanings: Record<string, keyof Columns> = {
  id: 'v',
  code: 'v',
  value: 'v',
  v: 'v',
  name: 'n',
  n: 'n',
  image: 'src',
  icon: 'src',
  src: 'src',
  detail: 'd',
  d: 'd',
  style: 's',
  class: 's',
  s: 's',
};

export function columnsOf(names: string[]): Columns {
  const found: Partial<Columns> = {};
  for (const [place, given] of names.entries()) {
    const name = given.toLowerCase();
    // A description is the name as long as there is no better one.
    const meaning =
      name === 'description'
        ? found.n === undefined
          ? 'n'
          : 'd'
        : Object.hasOwn(meanings, name) && meanings[name];
    if (meaning) found[meaning] = place;
  }
  return { ...found, v: found.v ?? 0, n: found.n ?? (names.length ? 1 : 0) };
}

function optionOf(row: RowValues, columns: Columns): Option {
  const option: Option = {
    v: row[columns.v] as Option['v'],
    n: String(row[columns.n] ?? row[columns.v] ?? ''),
  };
  for (const part of ['src', 'd', 's'] as const) {
    const value = columns[part] === undefined ? undefined : row[columns[part]];
    if (value !== undefined && value !== null) option[part] = String(value);
  }
  return option;
}

/** The options of a widget that follows a data map. */
export interface BoundOptions {
  list: Option[];
  /** Unset until the first rows have come; single changes say nothing before that. */
  columns?: Columns;
  searchedBy?: RowReset['searchedBy'];
}

export function updateOptions(bound: BoundOptions, update: RowDataUpdate): BoundOptions {
  if ('columns' in update) {
    const columns = columnsOf(update.columns);
    const { data, searchedBy } = update;
    return { columns, list: data.map((row) => optionOf(row, columns)), searchedBy };
  }
  const { columns } = bound;
  if (!columns) return bound;
  const list = [...bound.list];
  if (!('pos' in update)) list.push(optionOf(update.data, columns));
  else if (!('data' in update)) list.splice(update.pos, 1);
  else if (update.pos in list) list[update.pos] = optionOf(update.data, columns);
  return { ...bound, list };
}

/** Values that came over different roads: a number equals the text that reads like it, and 0 the empty text. */
export function sameValue(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  const types = [typeof one, typeof other];
  return types.includes('number') && types.includes('string') && Number(one) === Number(other);
}

/** Where a text begins in another, whatever their letters' case; -1 when it is not there. */
export function placeOf(text: string, within: string): number {
  const literal = text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
  return within.search(new RegExp(literal, 'i'));
}
