import type { DataType } from './datatypes.ts';

/** The schema of one database, as an app declares it and as table z_schema keeps the one applied last. */
export interface SchemaJson {
  id?: string;
  /** The logical name of the database; it equals the name of its class. */
  name?: string;
  /** The name of the database class that owns the schema. */
  type?: string;
  tables?: TableJson[];
}

export interface TableJson {
  /** Stays the same when the name changes, here and below. */
  id?: string;
  name: string;
  fields: FieldJson[];
  fks?: ForeignKeyJson[];
  indexes?: IndexJson[];
  /** The namespace that holds the table; without one it is the database's default. */
  schema?: string;
}

/** What the length, the scale and the default of a column are read from. */
export interface FieldType {
  datatype?: DataType | undefined;
  maxlen?: number | string | undefined;
  scale?: number | string | undefined;
  /** "now", "today" and "time" stand for the database's own functions. */
  defval?: string | undefined;
}

export interface FieldJson extends FieldType {
  id?: string;
  name: string;
  datatype: DataType;
  /** Member of the primary key. */
  pk?: boolean;
  /** Not null. */
  notn?: boolean;
}

export interface ForeignKeyJson {
  id?: string;
  name: string;
  /** The table referred to. */
  t: string;
  /** What happens on update and on delete. */
  ur?: ForeignKeyAction;
  dr?: ForeignKeyAction;
  /** The id of a field of the owning table, and the column of the other table that it refers to. */
  refs: Record<string, string>;
}

export interface IndexJson {
  id?: string;
  name: string;
  /** Unique. */
  un?: boolean;
  /** Ids of fields of the owning table. */
  fields: string[];
}

export const FKActions = {
  RESTRICT: 'r',
  CASCADE: 'c',
  SETDEFAULT: 'd',
  NOACTION: 'n',
  SETNULL: 'l',
} as const;

export type ForeignKeyAction = (typeof FKActions)[keyof typeof FKActions];

/** One statement of a list. Each "?" outside a text of the SQL stands for a parameter. */
export interface SqlCommand {
  sql: string;
  params?: unknown[];
}
