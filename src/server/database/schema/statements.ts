import { classDT } from '../model/datatypes.ts';
import type { Ddl, DdlContext, SchemaChange } from '../model/dialect.ts';
import type { FieldJson, ForeignKeyAction, ForeignKeyJson, SqlCommand, TableJson } from '../model/schema.ts';
import { quote } from '../sql/names.ts';
import { fieldDefault, timeOfDay, toSql } from '../sql/values.ts';

/** Statements that change a schema, as most databases write them. */

export const commands = (...texts: string[]): SqlCommand[] => texts.map((sql) => ({ sql }));

/** Appends the statements of a change; false when the table has to be built anew for it. */
export function appendChange(list: SqlCommand[], change: SchemaChange): boolean {
  if (change === 'rebuild') return false;
  list.push(...change);
  return true;
}

export const quoteAll = (db: DdlContext, names: readonly string[]): string[] =>
  names.map((name) => quote(db, name));

/** The names of a table's fields by their ids, in the order of the ids. */
export const fieldNames = (table: TableJson, ids: readonly string[], owner: string): string[] =>
  ids.map((id) => {
    const field = table.fields.find((each) => each.id === id);
    if (!field)
      throw new Error(`${owner} of table ${table.name} names a field with id ${id}, which the table lacks`);
    return field.name;
  });

export const foreignKeyName = (table: TableJson, key: ForeignKeyJson): string => `${table.name}_${key.name}`;

const actions: Record<ForeignKeyAction, string> = {
  r: 'restrict',
  c: 'cascade',
  d: 'set default',
  n: 'no action',
  l: 'set null',
};

/** What happens on update and on delete, as far as the key says it and the product knows it. */
export function foreignKeyActions({ dialect }: DdlContext, key: ForeignKeyJson): string {
  const clause = (event: 'update' | 'delete', code: ForeignKeyAction | undefined): string => {
    if (!code || !Object.hasOwn(actions, code)) return '';
    const isKnown = dialect.foreignKeyActions?.[event].includes(code) ?? true;
    return isKnown ? ` on ${event} ${actions[code]}` : '';
  };
  return clause('update', key.ur) + clause('delete', key.dr);
}

/** What a foreign key ties together, and what follows of it, whatever its name. */
export const tiesOf = ({ refs, ur, dr }: ForeignKeyJson): string => [...Object.keys(refs), ur, dr].join();

/** "foreign key (...) references ..." with its actions. */
export function foreignKeyClause(db: DdlContext, table: TableJson, key: ForeignKeyJson): string {
  const own = quoteAll(db, fieldNames(table, Object.keys(key.refs), `Foreign key ${key.name}`));
  const theirs = quoteAll(db, Object.values(key.refs));
  return (
    `foreign key (${own.join(',')}) references ${quote(db, key.t)} (${theirs.join(',')})` +
    foreignKeyActions(db, key)
  );
}

export const createForeignKey = (db: DdlContext, table: TableJson, key: ForeignKeyJson): SqlCommand[] =>
  commands(
    `alter table ${quote(db, table.name)} add constraint ${quote(db, foreignKeyName(table, key))} ` +
      foreignKeyClause(db, table, key),
  );

export const dropForeignKey = (db: DdlContext, table: TableJson, key: ForeignKeyJson): SqlCommand[] =>
  commands(`alter table ${quote(db, table.name)} drop constraint ${quote(db, foreignKeyName(table, key))}`);

/** What stands in a required field of rows that had nothing there: its default, or else an empty value of its type. */
export function filler(db: DdlContext, field: FieldJson): string {
  const { datatype } = field;
  const value = fieldDefault(db, field);
  if (value !== undefined) return value;
  switch (classDT(datatype)) {
    case 'n':
      return '0';
    case 'b':
      return toSql(db, false, 'b');
    case 'dt':
      if (datatype === 'dt') return toSql(db, new Date(0), 'dt');
      return db.dialect.textLiteral(datatype === 'ti' ? timeOfDay(db, '00:00:00') : '1970-01-01');
    case 'j':
      return db.dialect.textLiteral('null');
  }
  const isGuid = datatype === 'id' && Number(field.maxlen ?? 36) === 36;
  return db.dialect.textLiteral(
    isGuid ? '00000000-0000-0000-0000-000000000000' : (db.dialect.blankText ?? ''),
  );
}

/** Fills the nulls of a field that becomes required. */
export const fillNulls = (db: DdlContext, table: TableJson, field: FieldJson): SqlCommand[] => {
  const name = quote(db, field.name);
  return commands(`update ${quote(db, table.name)} set ${name} = ${filler(db, field)} where ${name} is null`);
};

/** A driver adds what is missing here and replaces what it does otherwise. */
export const standardDdl: Omit<
  Ddl,
  'createTable' | 'modifyField' | 'modifyForeignKey' | 'modifyIndex' | 'dataType'
> &
  ThisType<Ddl> = {
  dropTable: (db, table) => commands(`drop table ${quote(db, table.name)}`),
  renameTable: (db, table, was) =>
    commands(`alter table ${quote(db, was.name)} rename to ${quote(db, table.name)}`),
  changePrimaryKey: () => [],

  addField(db, table, field) {
    const add = (definition: FieldJson): SqlCommand[] =>
      commands(`alter table ${quote(db, table.name)} add ${this.fieldDefinition(db, definition)}`);
    if (!field.notn || fieldDefault(db, field) !== undefined) return add(field);
    // The rows that are there have no value yet: the field comes empty, is filled, and then becomes required.
    const empty = { ...field, notn: false };
    const change = this.modifyField(db, table, field, empty);
    return change === 'rebuild' ? change : [...add(empty), ...change];
  },
  dropField: (db, table, field) =>
    commands(`alter table ${quote(db, table.name)} drop column ${quote(db, field.name)}`),

  createForeignKey,
  dropForeignKey,

  createIndex(db, table, index) {
    const fields = quoteAll(db, fieldNames(table, index.fields, `Index ${index.name}`));
    const kind = index.un ? 'unique index' : 'index';
    return commands(
      `create ${kind} ${quote(db, index.name)} on ${quote(db, table.name)} (${fields.join(', ')})`,
    );
  },
  dropIndex: (db, _table, index) => commands(`drop index ${quote(db, index.name)}`),

  fieldDefinition(db, field) {
    const value = fieldDefault(db, field);
    return (
      `${quote(db, field.name)} ${this.dataType(db, field)}` +
      (field.notn ? ' not null' : '') +
      (value === undefined ? '' : ` default ${value}`)
    );
  },

  storeSchema: (_db, schema) => [
    ...commands('create table if not exists z_schema (schema text)', 'delete from z_schema'),
    { sql: 'insert into z_schema values (?)', params: [JSON.stringify(schema)] },
  ],
};
