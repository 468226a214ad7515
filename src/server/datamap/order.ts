import { cloneObject } from '../core/text/objects.ts';
import type { QueryToken, SelectQuery } from '../database/model/query.ts';
import type { DataColumn } from './columns.ts';
import { group } from './conditions.ts';
import type { MapQuery } from './datamap.ts';
import type { DataRow } from './row.ts';

/** The order of a data map's rows: its criteria, the comparison by them, and the place of a row among sorted ones. */

/** One column with its direction: "asc" or "desc". */
export type Criterion = Record<string, string>;

export interface Criteria {
  list: Criterion[];
  /** What the criteria were read from. */
  source: unknown;
}

type Columns = Record<string, DataColumn>;

const direction = (text: unknown): string => String(text || 'asc').toLowerCase();

const fromText = (text: string): Criterion[] =>
  text
    .split(',')
    .map((piece) => piece.trim().split(' '))
    .filter(([column]) => column)
    .map(([column, order]) => ({ [column!]: direction(order) }));

/** Reads "DataOra DESC, Nome", ["Nome desc"] or [{ Nome: "desc" }]. */
export function parseCriteria(source: unknown): Criteria | undefined {
  if (source === undefined || source === null || source === '') return undefined;
  if (typeof source === 'string') return { list: fromText(source), source };
  if (!Array.isArray(source)) return { list: [], source };
  if (!source.length) return undefined;
  const list = (source as unknown[]).flatMap((entry) => {
    if (typeof entry === 'string') return fromText(entry);
    if (typeof entry !== 'object' || entry === null) return [];
    return Object.entries(entry).map(([column, order]) => ({ [column]: direction(order) }));
  });
  return { list, source };
}

export const joined = (groups: Criteria | undefined, rows: Criteria | undefined): Criterion[] => [
  ...(groups?.list ?? []),
  ...(rows?.list ?? []),
];

/** Criteria may name a column by its place, counted from 1. */
export function nameColumns(criteria: Criteria, columns: readonly DataColumn[]): void {
  criteria.list = criteria.list.map((criterion) => {
    const [[name, order]] = Object.entries(criterion) as [[string, string]];
    const named = columns.some((column) => column.name === name);
    const column = !named && /^\d+$/.test(name) ? columns[Number(name) - 1] : undefined;
    return column ? { [column.name]: order } : criterion;
  });
}

/** The criteria as order tokens. Empty when the query does not read one of the columns. */
export function sortTokens(criteria: readonly Criterion[], columns: Columns): QueryToken[] {
  const tokens: QueryToken[] = [];
  for (const [name, order] of criteria.flatMap((criterion) => Object.entries(criterion))) {
    const token = columns[name]?.getSelectToken();
    if (!token) return [];
    const { alias: _, ...bare } = cloneObject(token);
    tokens.push(order === 'desc' ? { ...bare, order: 'd' } : bare);
  }
  return tokens;
}

/** A union is sorted as a whole, by the places of what it selects: each part may have other names for its fields. */
export const placeTokens = (criteria: readonly Criterion[], columns: Columns): QueryToken[] =>
  criteria
    .flatMap((criterion) => Object.entries(criterion))
    .map(([name, order]) => ({
      expr: columns[name]!.selectTokenIndex + 1,
      ...(order === 'desc' ? { order: 'd' } : {}),
    }));

/** A name by which the row can't be sorted, since it has neither a column nor a member that is called so. */
export function unknownColumn(criteria: readonly Criterion[], row: DataRow): string | undefined {
  if ('onCompare' in row) return undefined; // documents of this class judge by themselves
  const columns = row.getSchema()?.columns ?? {};
  return criteria.flatMap(Object.keys).find((name) => !columns[name] && !(name in row));
}

/** Negative, 0 or positive. Null counts as 0, and as the number that a text holds beside one. */
export function compareForSort(one: unknown, other: unknown): number {
  if (typeof one === 'string' && typeof other === 'string') return one < other ? -1 : one > other ? 1 : 0;
  const [a, b] = [numberOf(one), numberOf(other)];
  return a < b ? -1 : a > b ? 1 : 0;
}

function numberOf(value: unknown): number {
  if (value === null) return 0;
  if (value instanceof Date) return value.getTime();
  return typeof value === 'object' ? NaN : Number(value);
}

export function compareRows(
  criteria: readonly Criterion[],
  one: DataRow | undefined,
  other: DataRow | undefined,
): number {
  if (!one || !other) return one ? -1 : other ? 1 : 0;
  for (const criterion of criteria) {
    for (const name in criterion) {
      const result = compareForSort(one.getColumn(name), other.getColumn(name));
      if (result) return criterion[name] === 'desc' ? -result : result;
    }
  }
  return 0;
}

/** The place of a row among sorted ones; `compare` is the row's order beside another. */
export function sortedPlace<R>(rows: readonly R[], compare: (other: R) => number): number {
  let [start, end, place] = [0, rows.length - 1, 0];
  while (start <= end) {
    place = Math.ceil((start + end) / 2);
    const order = compare(rows[place]!);
    if (!order) break;
    if (order < 0) end = place - 1;
    else start = ++place;
  }
  return place;
}

/** Without an order, a row comes beside the nearest visible one in the order of loading. */
export function neighbourPlace<R extends DataRow>(
  rows: readonly (R | undefined)[],
  visible: readonly (R | undefined)[],
  row: R,
): number {
  const index = rows.indexOf(row);
  for (let distance = 1; ; distance++) {
    const [before, after] = [index - distance, index + distance];
    if (before < 0) return 0;
    if (rows[before]?.isVisible()) return visible.indexOf(rows[before]) + 1;
    if (after >= rows.length) return visible.length;
    if (rows[after]?.isVisible()) return visible.indexOf(rows[after]);
  }
}

/** Adds a condition to a query, or to the union that stands so far behind it. */
export function addCondition(query: MapQuery, condition: string, unions: number): void {
  if (typeof query !== 'object' || query?.type !== 's') return;
  let target: SelectQuery = query;
  for (let i = 0; i < unions && target.union; i++) target = target.union;
  (target.where ??= []).push(group({ expr: condition })); // its own "or" must not free the others
}
