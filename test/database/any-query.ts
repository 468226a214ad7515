import type {
  JsonQuery,
  QueryToken,
  SelectParts,
  ValueToken,
} from '../../src/server/database/model/query.ts';
import type { Chance } from '../setup/chance.ts';

/** Queries of which chance decides everything, and what each gives on the rows of `queries.ts`. */

type Row = Readonly<Record<string, number>>;

const tables: Record<string, readonly Row[]> = {
  Eventi: [
    { Codice: 1, order: 2 },
    { Codice: 2, order: 1 },
    { Codice: 3, order: 3 },
  ],
  Partecipanti: [
    { ID: 1, IDEvento: 1 },
    { ID: 2, IDEvento: 1 },
    { ID: 3, IDEvento: 2 },
  ],
};

/** Where the queries around a value stand, by the aliases of their tables: at a row, or at the rows of a group. */
type At = Readonly<Record<string, readonly Row[]>>;

/** A query around a value, with the fields that it may name there. */
interface Scope {
  alias: string;
  fields: readonly string[];
  /** Those of its table, where values stand for whole groups. */
  grouped?: readonly string[];
  outer?: Scope | undefined;
}

interface Piece<T> {
  token: QueryToken;
  value: (at: At) => T;
  /** How strongly the operator binds that stands open in the token's list. */
  open?: number;
}

interface Select {
  query: SelectParts & { select: QueryToken[] };
  rows: (at: At) => number[];
}

interface Change {
  query: JsonQuery;
  table: string;
  field: string;
  /** What the field has afterwards, in all rows. */
  values: number[];
}

const strengths = { or: 1, and: 2, not: 3, '=': 4, '<>': 4, '<': 4, '+': 5, '-': 5, '*': 6 };

const operators = {
  '+': (a: number, b: number) => a + b,
  '-': (a: number, b: number) => a - b,
  '*': (a: number, b: number) => a * b + 0, // not -0
  '=': (a: number, b: number) => a === b,
  '<>': (a: number, b: number) => a !== b,
  '<': (a: number, b: number) => a < b,
  and: (a: boolean, b: boolean) => a && b,
  or: (a: boolean, b: boolean) => a || b,
};

const sql = (expr: string | number): ValueToken => ({ expr });
const op = (expr: string): ValueToken => ({ expr, op: true });
const call = (expr: string, ...p: QueryToken[]): ValueToken => ({ expr, funct: true, p });
const constant = (value: number): Piece<number> => ({ token: sql(value || '0'), value: () => value });

/** The tokens of a list may stand in another one, in brackets if they would mean something else there. */
function opened({ token, open }: Piece<unknown>, strength: number): QueryToken[] {
  if (!open) return [token];
  const { p } = token as { p: QueryToken[] };
  return open > strength ? p : [sql('('), ...p, sql(')')];
}

export class AnyQuery {
  private readonly chance: Chance;
  /** Groups, subqueries and distinct rows may meet. */
  private readonly mixesGroups: boolean;
  /** The tables of which queries may ask. */
  private readable = Object.keys(tables);
  private count = 0;

  constructor(chance: Chance, mixesGroups: boolean) {
    this.chance = chance;
    this.mixesGroups = mixesGroups;
  }

  /** The same operation as a token with its operands, as a list of tokens, or as a longer list with those of its operands. */
  private operation<A, T>(name: keyof typeof operators, one: Piece<A>, other: Piece<A>): Piece<T> {
    const give = operators[name] as unknown as (a: A, b: A) => T;
    const value = (at: At): T => give(one.value(at), other.value(at));
    const open = strengths[name];
    switch (this.chance.below(3)) {
      case 0:
        return { token: { ...op(name), p: [one.token, other.token] }, value };
      case 1:
        return { token: { p: [one.token, op(name), other.token] }, value, open };
      default:
        return { token: { p: [...opened(one, open - 0.5), op(name), ...opened(other, open)] }, value, open };
    }
  }

  private field(scope: Scope): Piece<number> {
    const around: Scope[] = [];
    for (let one: Scope | undefined = scope; one; one = one.outer) if (one.fields.length) around.push(one);
    if (!around.length) return constant(this.chance.below(4));
    const { alias, fields } = this.chance.pick(around);
    const name = this.chance.pick(fields);
    const from = alias === scope.alias && !scope.grouped && this.chance.below(2) ? '' : alias;
    return { token: { expr: name, from }, value: (at) => at[alias]![0]![name]! };
  }

  private aggregate({ alias, grouped }: Scope): Piece<number> {
    const name = this.chance.pick(grouped!);
    const field = { expr: name, from: alias };
    const all = (at: At): number[] => at[alias]!.map((row) => row[name]!);
    const coalesce = (token: QueryToken): QueryToken => call('coalesce', token, sql('0'));
    return this.chance.pick<Piece<number>>([
      { token: call('count', sql('*')), value: (at) => all(at).length },
      { token: call('countDistinct', field), value: (at) => new Set(all(at)).size },
      { token: coalesce(call('sum', field)), value: (at) => all(at).reduce((a, b) => a + b, 0) },
      { token: coalesce(call('max', field)), value: (at) => Math.max(0, ...all(at)) },
    ]);
  }

  /** How many kinds of values there are, of which the last ones are asked of another query. */
  private kinds(scope: Scope, count: number, asking: number): number {
    return this.chance.below(scope.grouped && !this.mixesGroups ? count - asking : count);
  }

  private number(scope: Scope, depth: number): Piece<number> {
    const { chance } = this;
    const simple = (): Piece<number> =>
      scope.grouped && chance.below(2) ? this.aggregate(scope) : this.field(scope);
    if (depth <= 0) return chance.below(4) ? simple() : constant(chance.below(4));
    const one = this.number(scope, depth - 1);
    const name = chance.pick(['+', '-', '*'] as const);
    switch (this.kinds(scope, 8, 1)) {
      case 0:
        return simple();
      case 1:
        return { token: { p: [op('-'), one.token] }, value: (at) => 0 - one.value(at), open: strengths['-'] };
      case 2: {
        const [condition, other] = [this.condition(scope, depth - 1), this.number(scope, depth - 1)];
        const token = call('if', condition.token, one.token, other.token);
        return { token, value: (at) => (condition.value(at) ? one : other).value(at) };
      }
      case 3: {
        const value = chance.below(4);
        const parameter = { token: { asPar: true, value, dt: 'i' as const }, value: () => value };
        return this.operation(name, this.field(scope), parameter);
      }
      case 4: {
        // Some databases have a function for it, whose operand is all that follows in a longer list.
        const other = 2 + chance.below(2);
        const token = chance.below(2)
          ? { ...op('%'), p: [one.token, sql(other)] }
          : { p: [one.token, op('%'), sql(other)] };
        return { token, value: (at) => (one.value(at) % other) + 0 };
      }
      case 7: {
        const { query, rows } = this.select(scope, depth - 1);
        const least = call('coalesce', { ...query, order: [sql(1)], top: sql(1) }, sql('0'));
        return { token: least, value: (at) => rows(at).sort((a, b) => a - b)[0] ?? 0 };
      }
      default:
        return this.operation(name, one, this.number(scope, depth - 1));
    }
  }

  private condition(scope: Scope, depth: number): Piece<boolean> {
    const { chance } = this;
    const one = this.number(scope, depth - 1);
    const compared = (): Piece<boolean> =>
      this.operation(chance.pick(['=', '<>', '<']), one, this.number(scope, depth - 1));
    if (depth <= 0) return compared();
    switch (this.kinds(scope, 10, 2)) {
      case 0:
        return compared();
      case 1: {
        const [least, most] = [chance.below(3), chance.below(4)];
        const between = [sql('between'), sql(least || '0'), op('and'), sql(most || '0')];
        const value = (at: At): boolean => one.value(at) >= least && one.value(at) <= most;
        return { token: { p: [...opened(one, 4), ...between] }, value, open: strengths['='] };
      }
      case 2: {
        const name = chance.pick(['is null', 'is not null']);
        const value = (): boolean => name !== 'is null';
        return { token: { p: [...opened(one, 4), op(name)] }, value, open: strengths['='] };
      }
      case 3: {
        const no = this.condition(scope, depth - 1);
        const value = (at: At): boolean => !no.value(at);
        if (chance.below(2)) return { token: { ...op('not'), p: [no.token] }, value };
        return { token: { p: [op('not'), ...opened(no, 3)] }, value, open: strengths.not };
      }
      case 8: {
        const { query, rows } = this.select(scope, depth - 1);
        const value = (at: At): boolean => rows(at).includes(one.value(at));
        return { token: { p: [...opened(one, 4), op('in'), query] }, value, open: strengths['='] };
      }
      case 9: {
        const { query, rows } = this.select(scope, depth - 1);
        return { token: { ...op('exists'), p: [query] }, value: (at) => rows(at).length > 0 };
      }
      default: {
        const [yes, no] = [this.condition(scope, depth - 1), this.condition(scope, depth - 1)];
        return this.operation(chance.pick(['and', 'or']), yes, no);
      }
    }
  }

  /** Inserts what a query gives, or updates or deletes the rows that some conditions mean. */
  change(depth: number): Change {
    const { chance } = this;
    const table = chance.pick(Object.keys(tables));
    const rows = tables[table]!;
    const fields = Object.keys(rows[0]!);
    const field = fields[1]!; // the first one is the key
    if (table === 'Partecipanti' && chance.below(2)) {
      const { query, rows: more } = this.select(undefined, depth);
      const values = [...rows.map((row) => row[field]!), ...more({})];
      const subquery = { ...query, type: 's' } as const;
      return { query: { type: 'i', table, select: [{ field }], subquery }, table, field, values };
    }
    this.readable = this.readable.filter((other) => other !== table); // MySQL may not ask the one that it changes
    const scope: Scope = { alias: table, fields };
    const conditions = Array.from({ length: 1 + chance.below(2) }, () => this.condition(scope, depth));
    const where = conditions.map(({ token }) => token);
    const isMeant = (row: Row): boolean => conditions.every(({ value }) => value({ [table]: [row] }));
    if (chance.below(2)) {
      const values = rows.filter((row) => !isMeant(row)).map((row) => row[field]!);
      return { query: { type: 'd', table, where }, table, field, values };
    }
    const { token, value } = this.number(scope, depth);
    const values = rows.map((row) => (isMeant(row) ? value({ [table]: [row] }) : row[field]!));
    return { query: { type: 'u', table, select: [{ ...token, field }], where }, table, field, values };
  }

  /** A select of one column, or several of them united. */
  select(outer: Scope | undefined, depth: number): Select {
    const { chance } = this;
    const first = this.single(outer, depth);
    const others = Array.from({ length: Math.max(0, chance.below(5) - 2) }, () => ({
      ...this.single(outer, depth - 1),
      all: chance.below(2) === 1,
    }));
    others.reduce((last, { query, all }) => {
      last.union = Object.assign(query, { type: 's' as const, all });
      return query;
    }, first.query);
    const rows = (at: At): number[] =>
      others.reduce((found, { rows: more, all }) => {
        const together = [...found, ...more(at)];
        return all ? together : [...new Set(together)];
      }, first.rows(at));
    return { query: first.query, rows };
  }

  private single(outer: Scope | undefined, depth: number): Select {
    const { chance } = this;
    const table = chance.pick(this.readable);
    const alias = `T${this.count++}`;
    const fields = Object.keys(tables[table]![0]!);
    const each: Scope = { alias, fields, outer };
    const key = (this.mixesGroups || !outer) && !chance.below(3) ? chance.pick(fields) : undefined;
    const scope = key ? { ...each, fields: [key], grouped: fields } : each;
    const where = Array.from({ length: chance.below(3) }, () => this.condition(each, depth));
    const having = Array.from({ length: key ? chance.below(3) : 0 }, () => this.condition(scope, depth));
    const item = this.number(scope, depth);
    const [ofRows, ofGroups] = [where, having].map((list) => list.map(({ token }) => token)) as [
      QueryToken[],
      QueryToken[],
    ];
    const query: Select['query'] = { select: [item.token], from: [{ expr: table, alias }], where: ofRows };
    if (key) query.group = [{ expr: key, from: alias }];
    if (this.mixesGroups && !chance.below(4)) query.distinct = true;
    if (key && chance.below(2)) query.having = ofGroups;
    else ofRows.push(...ofGroups); // those that aggregate are found there, too
    const rows = (at: At): number[] => {
      const found = tables[table]!.filter((row) =>
        where.every(({ value }) => value({ ...at, [alias]: [row] })),
      );
      const groups = key
        ? [...new Set(found.map((row) => row[key]))].map((value) => found.filter((row) => row[key] === value))
        : found.map((row) => [row]);
      const values = groups
        .map((group) => ({ ...at, [alias]: group }))
        .filter((place) => having.every(({ value }) => value(place)))
        .map(item.value);
      return query.distinct ? [...new Set(values)] : values;
    };
    return { query, rows };
  }
}
