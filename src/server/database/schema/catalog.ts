import type { Database } from '../database.ts';
import type { DataType } from '../model/datatypes.ts';
import type { Row } from '../model/query.ts';
import type { ForeignKeyAction } from '../model/schema.ts';
import { columnOf } from '../sql/rows.ts';

/** What a live database says of its tables and views. */

/** What to read, and in which namespace; without one in the database's default. */
export interface CatalogOptions {
  schema?: string;
  tables?: string[];
  views?: string[];
}

export interface TableOptions {
  schema?: string;
  table: string;
}

export interface SchemaListing {
  tables?: string[];
  views?: string[];
}

export interface ImportedSchema {
  tables?: ImportedTable[];
  views?: ImportedTable[];
}

export interface ImportedTable {
  name: string;
  fields?: ImportedField[];
  fks?: ImportedForeignKey[];
  indexes?: { name: string }[];
}

export interface ImportedField {
  name: string;
  pk: boolean;
  notNull: boolean;
  dataType: DataType | undefined;
  maxLen?: number;
  scale?: number;
  defaultValue: string | null;
}

export interface ImportedForeignKey {
  name: string;
  derived: string;
  /** Column to referenced column. */
  refs: Record<string, string>;
  updateRule?: ForeignKeyAction;
  deleteRule?: ForeignKeyAction;
}

/**
 * The reads of a product's catalogue. "@1" stands for the namespace and "@2" for the table, both sent as parameters;
 * what a product lacks is absent.
 */
export interface Catalog {
  /** Column "name". */
  readonly tables: string;
  readonly views: string;
  /** The columns of INFORMATION_SCHEMA.COLUMNS, and "pk" with more than 0 for members of the primary key. */
  readonly fields?: string;
  /** A row a column: names of key, column, referenced table and column, and the rules. */
  readonly foreignKeys?: string;
  readonly indexes?: string;
  /** Puts right what the catalogue tells in a way of its own. */
  adapt?(fields: ImportedField[]): void;
}

const tablesOfKind = (kind: string): string =>
  `select TABLE_NAME as name from INFORMATION_SCHEMA.TABLES where TABLE_SCHEMA = @1 and TABLE_TYPE = '${kind}' order by TABLE_NAME`;

/** Where names are compared with their letter case, these are in capitals. */
export const standardCatalog: Catalog = {
  tables: tablesOfKind('BASE TABLE'),
  views: tablesOfKind('VIEW'),
  fields: `select C.COLUMN_NAME, C.COLUMN_DEFAULT, C.IS_NULLABLE, C.DATA_TYPE, C.CHARACTER_MAXIMUM_LENGTH,
  C.NUMERIC_PRECISION, C.NUMERIC_SCALE,
  (select count(*) from INFORMATION_SCHEMA.TABLE_CONSTRAINTS TC
    inner join INFORMATION_SCHEMA.CONSTRAINT_COLUMN_USAGE CCU on CCU.COLUMN_NAME = C.COLUMN_NAME
      and CCU.CONSTRAINT_NAME = TC.CONSTRAINT_NAME and CCU.TABLE_NAME = TC.TABLE_NAME and CCU.TABLE_SCHEMA = TC.TABLE_SCHEMA
    where TC.CONSTRAINT_TYPE = 'PRIMARY KEY' and TC.TABLE_SCHEMA = C.TABLE_SCHEMA and TC.TABLE_NAME = C.TABLE_NAME) as pk
from INFORMATION_SCHEMA.COLUMNS C
where C.TABLE_SCHEMA = @1 and C.TABLE_NAME = @2
order by C.ORDINAL_POSITION`,
  foreignKeys: `select rc.CONSTRAINT_NAME, rc.UPDATE_RULE, rc.DELETE_RULE, kcu1.COLUMN_NAME as fk_column_name,
  kcu2.TABLE_NAME as ref_table_name, kcu2.COLUMN_NAME as ref_column_name
from INFORMATION_SCHEMA.REFERENTIAL_CONSTRAINTS rc
  inner join INFORMATION_SCHEMA.KEY_COLUMN_USAGE kcu1
    on kcu1.CONSTRAINT_SCHEMA = rc.CONSTRAINT_SCHEMA and kcu1.CONSTRAINT_NAME = rc.CONSTRAINT_NAME
  inner join INFORMATION_SCHEMA.KEY_COLUMN_USAGE kcu2
    on kcu2.CONSTRAINT_SCHEMA = rc.UNIQUE_CONSTRAINT_SCHEMA and kcu2.CONSTRAINT_NAME = rc.UNIQUE_CONSTRAINT_NAME
    and kcu2.ORDINAL_POSITION = kcu1.ORDINAL_POSITION
where kcu1.TABLE_SCHEMA = @1 and kcu1.TABLE_NAME = @2
order by rc.CONSTRAINT_NAME, kcu1.ORDINAL_POSITION`,
};

// ---- Rows to records ----

/** The datatype that a native type name stands for. */
export function datatypeNamed(db: Database, native: string): DataType | undefined {
  const name = native.toLowerCase();
  const entry = Object.entries(db.dialect.types).find(([, names]) => names.includes(name));
  return entry?.[0] as DataType | undefined;
}

export function importedField(db: Database, row: Row): ImportedField {
  const text = (name: string): string => String(columnOf(row, name) ?? '');
  const dataType = datatypeNamed(db, text('data_type'));
  const maxLen = Number(text('character_maximum_length')) || Number(text('numeric_precision'));
  const value = columnOf(row, 'column_default');
  const quoted = /^'(.*)'$/s.exec(String(value ?? ''));
  return {
    name: text('column_name'),
    pk: Number(text('pk')) > 0,
    notNull: text('is_nullable') === 'NO',
    dataType,
    ...(maxLen > 0 ? { maxLen } : {}),
    ...(dataType === 'd' ? { scale: Number(text('numeric_scale')) } : {}),
    defaultValue: quoted ? quoted[1]!.replaceAll("''", "'") : ((value as string | undefined) ?? null),
  };
}

const rules: Record<string, ForeignKeyAction> = {
  'NO ACTION': 'n',
  CASCADE: 'c',
  'SET NULL': 'l',
  'SET DEFAULT': 'd',
};

/** The columns of one key stand in rows next to each other. */
export function importedForeignKeys(rows: readonly Row[]): ImportedForeignKey[] {
  const keys: ImportedForeignKey[] = [];
  for (const row of rows) {
    const text = (name: string): string => String(columnOf(row, name));
    const name = text('constraint_name');
    let key = keys.at(-1);
    if (key?.name !== name) {
      const [updateRule, deleteRule] = [rules[text('update_rule')], rules[text('delete_rule')]];
      key = {
        name,
        derived: text('ref_table_name'),
        refs: {},
        ...(updateRule ? { updateRule } : {}),
        ...(deleteRule ? { deleteRule } : {}),
      };
      keys.push(key);
    }
    key.refs[text('fk_column_name')] = text('ref_column_name');
  }
  return keys;
}
