import type { DataType } from './datatypes.ts';

/** A query as data. App code, data maps and documents write these; the composer turns them into a database's SQL. */
export type JsonQuery = SelectQuery | InsertQuery | UpdateQuery | DeleteQuery | CustomQuery;

export const QueryTypes = { SELECT: 's', INSERT: 'i', UPDATE: 'u', DELETE: 'd' } as const;

interface QueryIdentity {
  id?: string;
  name?: string;
  /** The database class that the query belongs to. */
  dm?: string;
}

/** What a select and a subquery have in common. */
export interface SelectParts {
  select?: QueryToken[];
  distinct?: boolean;
  /** The first table is plain, the others are joined or stand behind a comma. */
  from?: FromToken[];
  /** Conditions, joined by "and". Those that use aggregates move to `having`. */
  where?: QueryToken[];
  /** Its presence turns grouping on, even when it is empty. */
  group?: QueryToken[];
  having?: QueryToken[];
  order?: QueryToken[];
  /** At most so many rows. Its value must be a whole number of 0 or more. */
  top?: QueryToken;
  /** So many rows are skipped. Its value must be a whole number of 0 or more. */
  offset?: QueryToken;
  union?: SelectQuery & { all?: boolean };
  /** The columns into which the result is read. */
  schema?: RowSchema | undefined;
}

export interface SelectQuery extends QueryIdentity, SelectParts {
  type: 's';
  /** Another session has sent it: it tells where rows came from, and never runs. */
  received?: true;
}

export interface InsertQuery extends QueryIdentity {
  type: 'i';
  table: string;
  select?: AssignmentToken[];
  /** The column whose value the database gives; the new key comes back through it. */
  counter?: string;
  /** A row with the same key is replaced, where the database can. */
  upsert?: boolean;
  /** The rows to insert. */
  subquery?: SelectQuery;
}

export interface UpdateQuery extends QueryIdentity {
  type: 'u';
  table: string;
  select?: AssignmentToken[];
  where?: QueryToken[];
}

export interface DeleteQuery extends QueryIdentity {
  type: 'd';
  table: string;
  alias?: string;
  where?: QueryToken[];
}

/** Pieces written one after the other. */
export interface CustomQuery extends QueryIdentity {
  type?: undefined;
  custom?: QueryToken[];
}

/** One piece of a query. Which fields it carries says what it is; `toNode` reads that once. */
export type QueryToken = ValueToken | SubqueryToken;

/** A select in the place of a value. */
export interface SubqueryToken extends SelectParts {
  type?: 's';
  select: QueryToken[];
}

export interface ValueToken {
  select?: undefined;
  /** A field, a function, an operator, a reference to a value of the app, or else a piece of SQL as it stands. */
  expr?: string | number;
  /** Makes the token a field of that table or alias; the empty text stands for the statement's own table. */
  from?: string;
  /** The name of the column in the result. */
  alias?: string;
  /** The operands of a function or operator; alone, a list of tokens read from left to right. */
  p?: QueryToken[];
  /** A function call, and whether it aggregates rows. */
  funct?: boolean;
  aggr?: boolean;
  op?: boolean;
  /** `expr` names a value of a screen or of the app; the data map puts it into `value` before composing. */
  clientRef?: boolean;
  obj?: unknown;
  prop?: string;
  value?: unknown;
  /** The value of a variable of the calling code; the key alone marks the token. */
  locVar?: unknown;
  /** `value` travels beside the text, as a parameter of this datatype. */
  asPar?: boolean;
  dt?: DataType;
  /** "a" for ascending, any other text for descending. */
  order?: string;
}

export interface FromToken {
  /** The table's logical name. */
  expr: string;
  alias?: string;
  /** The words before the table, such as "inner join". */
  join?: string;
  /** The condition of the join. */
  p?: QueryToken[];
}

/** A value for a column, in an insert or update. */
export type AssignmentToken = QueryToken & { field?: string };

/** The columns of a result by name, in order; a data map's schema is one. */
export interface RowSchema {
  columns: Record<string, { datatype?: DataType | undefined }>;
}

/** A row as it comes from a database or leaves the data layer. */
export type Row = Record<string, unknown>;

/** The places in which a token may stand. */
export const QueryParts = {
  SELECT: 's',
  FROM: 'f',
  WHERE: 'w',
  GROUPBY: 'g',
  HAVING: 'h',
  ORDERBY: 'o',
  TOP: 't',
} as const;

export type QueryPart = (typeof QueryParts)[keyof typeof QueryParts];

/** How a name is written in SQL: "@1" stands for the first operand. */
export interface SqlFunction {
  /** Without a text the name is written as it stands, from the token's own marks. */
  expr?: string;
  /** Holds instead when all operands are plain numbers. */
  constants?: string;
  /** The last operand, where a query leaves it out. */
  last?: string;
  op?: true;
  aggr?: true;
  /** The datatype of the result. */
  rt?: DataType;
}

export type FunctionTable = Readonly<Record<string, SqlFunction>>;

/** What a token is. */
export type SqlNode =
  | { kind: 'subquery'; query: SelectParts }
  | { kind: 'field'; name: string; table: string }
  | { kind: 'parameter'; value: unknown; datatype: DataType | undefined }
  | { kind: 'template'; name: string; template: string; operands: QueryToken[] }
  | { kind: 'call'; name: string; operands: QueryToken[] }
  | { kind: 'operator'; name: string; operands: QueryToken[] | undefined }
  | { kind: 'literal'; value: unknown }
  | { kind: 'raw'; sql: string }
  | { kind: 'list'; items: QueryToken[] }
  | { kind: 'nothing' };

/** Reads what a token is; the first rule that fits holds. */
export function toNode(token: QueryToken, functions: FunctionTable): SqlNode {
  if (token.select) return { kind: 'subquery', query: token };
  const { expr, from, p } = token;
  if (from !== undefined) return { kind: 'field', name: String(expr), table: from };
  if (token.asPar) return { kind: 'parameter', value: token.value, datatype: token.dt };
  if (expr !== undefined && expr !== '') {
    const name = String(expr);
    const template = Object.hasOwn(functions, name) ? functions[name]!.expr : undefined;
    if (template) {
      if (p) return { kind: 'template', name, template, operands: p };
      return { kind: 'raw', sql: token.funct && name !== '*' ? template : name };
    }
    if (token.funct) return { kind: 'call', name, operands: p ?? [] };
    if (token.op) return { kind: 'operator', name, operands: p };
    if (token.clientRef && token.value !== undefined) return { kind: 'literal', value: token.value };
    return { kind: 'raw', sql: name };
  }
  if ('locVar' in token) return { kind: 'literal', value: token.locVar };
  if (p) return { kind: 'list', items: p };
  return { kind: 'nothing' };
}
