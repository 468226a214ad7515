import type { QueryToken, SelectParts } from '../model/query.ts';
import { exprOf, operatorIn, usesAggregates, write, type Composition } from './tokens.ts';

interface Conditions {
  tokens: QueryToken[];
  texts: string[];
}

interface Grouping {
  where: Conditions;
  group: string[];
  having: Conditions;
}

const conditions = (c: Composition, tokens: QueryToken[]): Conditions => ({
  tokens,
  texts: tokens.map((token) => write(c, token)),
});

/**
 * Splits a select's conditions between rows and groups, and groups by every selected item that does not aggregate. A
 * select groups when it says so or when something in it aggregates.
 */
export function groupingOf(c: Composition, query: SelectParts, selected: readonly string[]): Grouping {
  const { select = [], where = [] } = query;
  const aggregates = (token: QueryToken): boolean => usesAggregates(c.functions, token);
  const moved = where.filter(aggregates);
  const rows = conditions(c, moved.length ? where.filter((token) => !moved.includes(token)) : where);
  const groups = Boolean(query.group || query.having || moved.length || select.some(aggregates));
  if (!groups) return { where: rows, group: [], having: { tokens: [], texts: [] } };

  const having = conditions(c, [...(query.having ?? [])]);
  for (const token of moved) {
    const text = write(c, token);
    if (having.texts.some((present) => isSame(c, present, text))) continue;
    having.tokens.push(token);
    having.texts.push(text);
  }

  const group = (query.group ?? []).map((token) => write(c, token));
  select.forEach((token, i) => {
    const text = selected[i]!;
    if (text.trimStart().startsWith('--') || isConstant(c, query, token) || aggregates(token)) return;
    const name = token.select
      ? undefined
      : (token.alias ?? (token.from === undefined ? undefined : exprOf(token)));
    const listed = group.some((item) => item === name || item === String(i + 1) || isSame(c, item, text));
    if (!listed) group.push(text);
  });
  return { where: rows, group, having };
}

/**
 * What names nothing of this query's tables is the same in all its rows; and a database takes a number in "group by" for the
 * place of a column.
 */
function isConstant(c: Composition, query: SelectParts, token: QueryToken): boolean {
  if (token.select) return false;
  const { from, p, funct } = token;
  if (from !== undefined)
    return from !== '' && !query.from?.some(({ alias, expr }) => (alias ?? expr) === from);
  if (token.asPar || 'locVar' in token || token.clientRef) return true;
  if (p) return p.every((operand) => isConstant(c, query, operand));
  if (funct || operatorIn(c, token)) return true;
  return /^\s*(-?\d+(\.\d+)?|'([^']|'')*'|null|[()])\s*$/i.test(exprOf(token) ?? 'null');
}

/** Two texts are the same when they differ only in the numbers of parameters with equal values. */
function isSame(c: Composition, a: string, b: string): boolean {
  if (a === b) return true;
  if (!a.includes('\0') || !b.includes('\0')) return false;
  const [left, right] = [a.split('\0'), b.split('\0')];
  return (
    left.length === right.length &&
    left.every((piece, i) => {
      if (i % 2 === 0) return piece === right[i];
      const [one, other] = [c.parameters[Number(piece)]!, c.parameters[Number(right[i])]!];
      return one.value === other.value && one.datatype === other.datatype;
    })
  );
}
