import { classDT } from '../core/locale/datatypes.ts';
import type { DataColumn } from './columns.ts';
import type { DataMap } from './datamap.ts';
import type { DataRow } from './row.ts';

/** Finds rows in memory, by a record or by a short text, and changes what it is told to. */

/** Columns and states with the wanted values. `op` "or" asks for one of them; `cmp` says how texts are compared. */
export type FindFilter = Record<string, unknown> & { op?: string; cmp?: string };

type Columns = Readonly<Record<string, Pick<DataColumn, 'datatype' | 'stringToValue'>>>;

const states = new Set(['inserted', 'updated', 'deleted', 'hidden', 'visible', 'error']);

/** True for names whose values are only true and false: the states of a row, and columns of that datatype. */
export const isBoolean = (columns: Columns, name: string): boolean =>
  states.has(name) || columns[name]?.datatype === 'b';

const comparators = [' like ', ' regexp ', '='];

/** Reads "Nome like 'a%' or deleted=true". A bare name stands for true in a filter. */
export function parseFindExpression(columns: Columns, text: string, forSetters = false): FindFilter {
  const found = Object.create(null) as FindFilter;
  if (!text) return found;
  const separator = [',', ' or ', ' and '].find((candidate) => text.includes(candidate));
  if (separator === ' or ') found.op = 'or';
  const conditions = separator ? text.split(separator) : [text];
  for (let i = 0; i < conditions.length; i++) {
    let condition = conditions[i]!;
    let parts = partsOf(condition);
    // An open quote means that the separator belongs to the value.
    while (isOpen(parts.value) && i + 1 < conditions.length) {
      condition += separator! + conditions[++i]!;
      parts = partsOf(condition);
    }
    const { name, comparator, value } = parts;
    if (comparator) found.cmp ??= comparator.trim();
    found[name] = valueOf(columns, name, unquoted(value), forSetters);
  }
  return found;
}

function partsOf(condition: string): { name: string; comparator?: string; value: string } {
  const comparator = comparators.find((candidate) => condition.includes(candidate));
  if (!comparator) return { name: condition.trim(), value: '' };
  const place = condition.indexOf(comparator);
  const value = condition.slice(place + comparator.length).trim();
  return { name: condition.slice(0, place).trim(), comparator, value };
}

const isQuoted = (value: string): boolean => value.startsWith('"') || value.startsWith("'");
const isClosed = (value: string): boolean => value.length > 1 && value.endsWith(value[0]!);
const isOpen = (value: string): boolean => isQuoted(value) && !isClosed(value);
const unquoted = (value: string): string => (isQuoted(value) && isClosed(value) ? value.slice(1, -1) : value);

function valueOf(columns: Columns, name: string, text: string, forSetters: boolean): unknown {
  if (!isBoolean(columns, name)) return columns[name] ? columns[name].stringToValue(text) : text;
  if (text === 'true' || text === 'false') return text === 'true';
  return !text && !forSetters ? true : null;
}

export function find(
  map: DataMap<any>,
  filter: FindFilter | string,
  setters: FindFilter | string = {},
): DataRow[] {
  if (!map.rows.length) return [];
  const columns: Columns = (map as DataMap).schema?.columns ?? {};
  const parsed = (part: FindFilter | string, forSetters: boolean): FindFilter =>
    typeof part === 'string' ? parseFindExpression(columns, part, forSetters) : part;
  const { op, cmp, ...wanted } = parsed(filter, false);
  const { op: _op, cmp: _cmp, ...changes } = parsed(setters, true);
  const names = Object.keys(wanted);
  const tests = names.map((name) => testOf(columns, name, wanted[name], cmp));
  const matches = (row: DataRow): boolean =>
    !tests.length || (op === 'or' ? tests.some((test) => test(row)) : tests.every((test) => test(row)));

  const scanned = (wanted['visible'] === true ? map.uiRows : map.rows) as (DataRow | undefined)[];
  const found: DataRow[] = [];
  for (const row of [...scanned]) {
    if (!row) continue;
    const matched = matches(row);
    if (matched) found.push(row);
    for (const [name, value] of Object.entries(changes)) {
      if (isBoolean(columns, name) && typeof value !== 'boolean') change(row, columns, name, matched);
      else if (matched) change(row, columns, name, value);
    }
  }
  return found;
}

function change(row: DataRow, columns: Columns, name: string, value: unknown): void {
  if (name === 'visible') row.hidden = !value;
  else if (name === 'inserted' || name === 'updated' || name === 'deleted' || name === 'hidden') {
    row[name] = Boolean(value);
  } else if (columns[name]) row.setValue(name, value);
}

type Test = (row: DataRow) => boolean;

function testOf(columns: Columns, name: string, wanted: unknown, comparator: string | undefined): Test {
  switch (name) {
    case 'inserted':
    case 'updated':
    case 'deleted':
    case 'hidden':
      return (row) => row[name] === wanted;
    case 'visible':
      return (row) => row.isVisible() === (wanted === true);
    case 'error':
      return (row) => row.hasErrors() === wanted;
  }
  const datatype = columns[name]?.datatype;
  const kind = classDT(datatype);
  if (kind === 'dt') return (row) => timeOf(row.getColumn(name)) === timeOf(wanted);
  const text = (kind === 's' || !datatype) && wanted ? textTest(String(wanted), comparator) : undefined;
  return (row) => {
    const value = row.getColumn(name) as unknown;
    return text && value ? text(String(value)) : value === wanted;
  };
}

const timeOf = (value: unknown): number | undefined =>
  value instanceof Date ? value.getTime() : value ? new Date(value as string).getTime() : undefined;

/** How texts are compared; nothing when they must be the same. */
function textTest(wanted: string, comparator: string | undefined): ((text: string) => boolean) | undefined {
  if (comparator === 'regexp') {
    const pattern = new RegExp(wanted, 'i');
    return (text) => pattern.test(text);
  }
  if (comparator !== 'like') return undefined;
  const [begins, ends] = [wanted.endsWith('%'), wanted.startsWith('%')];
  const part = wanted.slice(ends ? 1 : 0, begins ? -1 : undefined).toLowerCase();
  if (begins && ends) return (text) => text.toLowerCase().includes(part);
  if (begins) return (text) => text.toLowerCase().startsWith(part);
  return ends ? (text) => text.toLowerCase().endsWith(part) : undefined;
}
