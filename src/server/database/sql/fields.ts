import type { SqlContext } from '../model/dialect.ts';
import type { FieldJson, SchemaJson } from '../model/schema.ts';
import { fieldScale, rounded } from './values.ts';

/** What the schema says of the columns that a statement names. */

const known = new WeakMap<SchemaJson, Map<string, FieldJson>>();

/** A column by the logical names of its table and its own; nothing when the schema lacks it. */
export function fieldIn(db: SqlContext, table: string, name: string): FieldJson | undefined {
  let fields = known.get(db.schema);
  if (!fields) {
    fields = new Map();
    for (const owner of db.schema.tables ?? [])
      for (const field of owner.fields) fields.set(`${owner.name}.${field.name}`, field);
    known.set(db.schema, fields);
  }
  return fields.get(`${db.getObjDMCode(table)}.${db.getObjDMCode(table, name)}`);
}

/** The value as the column will hold it: a database cuts decimal numbers to their digits without a word. */
export function asStored(db: SqlContext, table: string, name: string, value: unknown): unknown {
  if (typeof value !== 'number') return value;
  const field = fieldIn(db, table, name);
  return field?.datatype === 'd' ? rounded(value, fieldScale(field)) : value;
}
