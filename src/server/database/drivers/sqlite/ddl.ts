import { classDT } from '../../model/datatypes.ts';
import type { Ddl, DdlContext } from '../../model/dialect.ts';
import type { FieldJson, FieldType, TableJson } from '../../model/schema.ts';
import { commands, foreignKeyClause, quoteAll, standardDdl } from '../../schema/statements.ts';
import { quote } from '../../sql/names.ts';
import { fieldDefault, fieldLength, fieldScale } from '../../sql/values.ts';

/** SQLite adds plain fields to a table and renames tables; every other change builds the table anew. */

function dataType(db: DdlContext, field: FieldType): string {
  const length = fieldLength(field);
  switch (field.datatype) {
    case 'i':
      return length < 5 ? 'smallint' : length < 10 ? 'integer' : 'bigint';
    case 'f':
      return length < 8 ? 'real' : 'double precision';
    case 'd':
      return `decimal(${length},${fieldScale(field)})`;
    case 'vc':
    case 'j':
      return length ? `varchar(${length})` : 'text';
    case 'c':
    case 'id':
      return `character(${length})`;
  }
  return db.dialect.types[field.datatype!]![0]!;
}

function fieldDefinition(db: DdlContext, field: FieldJson): string {
  const value = fieldDefault(db, field);
  return (
    `${quote(db, field.name)} ${dataType(db, field)}` +
    (field.datatype === 'ai' ? ' primary key autoincrement' : '') +
    (field.notn ? ' not null' : '') +
    (value === undefined ? '' : ` default(${value})`)
  );
}

/** The rows that are there can only take a default that is the same for all, and a key is set at the creation. */
const canBeAdded = ({ datatype, defval, pk }: FieldJson): boolean =>
  !pk && datatype !== 'ai' && !(classDT(datatype) === 'dt' && defval);

export const ddl: Ddl = {
  ...standardDdl,
  dataType,
  fieldDefinition,
  createsForeignKeys: true,

  createTable(db: DdlContext, table: TableJson) {
    const lines = table.fields.map((field) => fieldDefinition(db, field));
    // A counter is the whole key: SQLite has none beside other columns.
    const hasCounter = table.fields.some(({ datatype }) => datatype === 'ai');
    const key = hasCounter ? [] : table.fields.filter(({ pk }) => pk).map(({ name }) => name);
    if (key.length) lines.push(`primary key (${quoteAll(db, key).join(', ')})`);
    lines.push(...(table.fks ?? []).map((each) => foreignKeyClause(db, table, each)));
    return commands(`create table ${quote(db, table.name)} (\n  ${lines.join(',\n  ')}\n)`);
  },
  // To SQLite a name in other letters is the same name, and taken.
  renameTable: (db, table, was) =>
    table.name.toLowerCase() === was.name.toLowerCase() ? [] : standardDdl.renameTable(db, table, was),
  addField(db, table, field) {
    return canBeAdded(field) ? standardDdl.addField.call(this, db, table, field) : 'rebuild';
  },
  modifyField: (db, _table, field, was) =>
    fieldDefinition(db, field) === fieldDefinition(db, was) && Boolean(field.pk) === Boolean(was.pk)
      ? []
      : 'rebuild',
  dropField: () => 'rebuild',

  createForeignKey: () => 'rebuild',
  modifyForeignKey(_db, _table, _oldTable, key, was) {
    const [now, before] = [Object.keys(key.refs), Object.keys(was.refs)];
    return now.length === before.length && now.every((id) => was.refs[id]) ? [] : 'rebuild';
  },
  // No update builds a table anew for this alone: the key stays until then, and nothing enforces it.
  dropForeignKey: () => 'rebuild',

  modifyIndex(db, table, index, was) {
    const isSame =
      index.name === was.name &&
      Boolean(index.un) === Boolean(was.un) &&
      index.fields.join() === was.fields.join();
    return isSame ? [] : [...this.dropIndex(db, table, was), ...this.createIndex(db, table, index)];
  },
};
