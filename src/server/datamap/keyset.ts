import { cloneObject } from '../core/text/objects.ts';
import type { QueryToken, SelectQuery, ValueToken } from '../database/model/query.ts';
import { nameOfToken } from './columns.ts';
import { and, compare, group, isNotNull, isNull, or } from './conditions.ts';

/**
 * Pages by key: the rows behind the last one of the page before. The order must tell every row from every other, so the
 * query's primary key ends it; and databases disagree on where null stands.
 */

/** The columns of the map, as far as keys need them. */
export interface KeyColumn {
  readonly name: string;
  readonly datatype: ValueToken['dt'] | undefined;
  readonly pk: boolean;
  readonly nullable: boolean;
}

interface Key {
  /** The field, as conditions write it. */
  field: ValueToken;
  name: string;
  descending: boolean;
  nullable: boolean;
  datatype: ValueToken['dt'] | undefined;
}

/**
 * The query for the page behind a row; without a row, for the first page. `nullsLeast` says that the database sorts null
 * before all values.
 */
export function queryBehind(
  query: SelectQuery,
  columns: Readonly<Record<string, KeyColumn>>,
  last: ((name: string) => unknown) | undefined,
  nullsLeast: boolean,
): SelectQuery {
  const { select = [], order, where = [] } = query;
  if (!order?.length) throw new Error("Paging mode 'keyset' not supported with query without order by");
  const keys = order.map((token) => keyOf(token, select, columns));
  const others = keysBeside(
    keys.map(({ name }) => name),
    select,
    columns,
  );
  const added = others.map((token) => bare(token));
  keys.push(...others.map((token) => keyFrom(token, false, columns)));
  const page = { ...query, order: [...order, ...added] };
  return last ? { ...page, where: [...where, behind(keys, last, nullsLeast)] } : page;
}

/**
 * The query for pages by place. They need the key at the end of the order as well: of rows that are equal so far a database
 * gives each page those that it likes, and some show twice and others never.
 */
export function orderedByKey(
  query: SelectQuery,
  columns: Readonly<Record<string, KeyColumn>>,
  select = query.select ?? [],
): SelectQuery {
  const { order = [], union } = query;
  if (union && !order.length) return { ...query, union: orderedByKey(union, columns, select) };
  const names = order.map((token) => {
    const found = token.select ? undefined : selected(token, select);
    return found && nameOfToken(found);
  });
  const isUnited = union !== undefined || select !== query.select;
  const keys = keysBeside(names, select, columns).map((token) =>
    isUnited ? { expr: select.indexOf(token) + 1 } : bare(token),
  );
  return { ...query, order: [...order, ...keys] };
}

/** The primary key, as far as the query reads it and the order does not have it. */
const keysBeside = (
  ordered: readonly (string | undefined)[],
  select: readonly QueryToken[],
  columns: Readonly<Record<string, KeyColumn>>,
): ValueToken[] =>
  select.filter((token): token is ValueToken => {
    const name = nameOfToken(token);
    return name !== undefined && Boolean(columns[name]?.pk) && !ordered.includes(name);
  });

function bare(token: ValueToken): ValueToken {
  const { alias: _, order: _order, ...field } = cloneObject(token);
  return field;
}

function keyOf(token: QueryToken, select: QueryToken[], columns: Readonly<Record<string, KeyColumn>>): Key {
  const found = token.select ? undefined : selected(token, select);
  if (!found) {
    throw new Error("Paging mode 'keyset' not supported without all order fields also in select list");
  }
  return keyFrom(found, Boolean((token as ValueToken).order) && (token as ValueToken).order !== 'a', columns);
}

/** The select item by which an order token sorts: the one at its number, else the same expression. */
function selected(token: ValueToken, select: QueryToken[]): ValueToken | undefined {
  const expr = String(token.expr ?? '');
  const items = select.filter((item): item is ValueToken => !item.select);
  if (/^\d+$/.test(expr) && token.from === undefined) {
    const item = select[Number(expr) - 1];
    return item?.select ? undefined : item;
  }
  const text = JSON.stringify(bare(token));
  return (
    items.find((item) => JSON.stringify(bare(item)) === text) ??
    (expr && !token.p ? items.find((item) => !item.p && String(item.expr) === expr) : undefined)
  );
}

function keyFrom(token: ValueToken, descending: boolean, columns: Readonly<Record<string, KeyColumn>>): Key {
  const name = nameOfToken(token)!;
  const column = columns[name];
  const nullable = column ? column.nullable && !column.pk : true;
  return { field: bare(token), name, descending, nullable, datatype: column?.datatype };
}

/** True for the rows behind the last one: equal in the first keys, behind it in the next. */
function behind(keys: readonly Key[], last: (name: string) => unknown, nullsLeast: boolean): QueryToken {
  const alternatives: QueryToken[] = [];
  let equal: QueryToken | undefined;
  for (const key of keys) {
    const value = last(key.name) ?? null;
    const parameter = { value, asPar: true, ...(key.datatype ? { dt: key.datatype } : {}) };
    const next = nextTo(key, value, parameter, nullsLeast);
    if (next) alternatives.push(equal ? group(and(equal, next)) : next);
    const same = value === null ? isNull(key.field) : compare('=', key.field, parameter);
    equal = equal ? and(equal, same) : same;
  }
  if (!alternatives.length) return { expr: '1 = 0' };
  return group(alternatives.reverse().reduce(or));
}

/** The condition that a row comes behind by this key alone; nothing when none can. */
function nextTo(
  key: Key,
  value: unknown,
  parameter: ValueToken,
  nullsLeast: boolean,
): QueryToken | undefined {
  const nullsLast = key.descending === nullsLeast;
  if (value === null) return nullsLast ? undefined : isNotNull(key.field);
  const next = compare(key.descending ? '<' : '>', key.field, parameter);
  return nullsLast && key.nullable ? group(or(next, isNull(key.field))) : next;
}
