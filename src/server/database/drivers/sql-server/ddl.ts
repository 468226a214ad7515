import type { Ddl, DdlContext, SchemaChange } from '../../model/dialect.ts';
import type { FieldJson, FieldType, SqlCommand, TableJson } from '../../model/schema.ts';
import { inPlaceDdl, isRequired, isSameIndex, keyOf, released, tableText } from '../../schema/in-place.ts';
import {
  commands,
  createForeignKey,
  dropForeignKey,
  fillNulls,
  foreignKeyName,
  quoteAll,
  standardDdl,
  tiesOf,
} from '../../schema/statements.ts';
import { quote } from '../../sql/names.ts';
import { fieldDefault, fieldLength, fieldScale } from '../../sql/values.ts';

/** SQL Server changes tables in place, but names the defaults and keys in them by itself. */

const integerOf = (length: number): string => {
  if (length < 5) return 'smallint';
  return length < 10 ? 'int' : 'bigint';
};

function dataType(db: DdlContext, field: FieldType): string {
  const length = fieldLength(field);
  switch (field.datatype) {
    case 'i':
      return integerOf(length);
    case 'ai':
      return `${integerOf(length)} identity`;
    case 'd':
      return `decimal(${length},${fieldScale(field)})`;
    case 'vc':
    case 'j':
      return `nvarchar(${length && length <= 4000 ? length : 'max'})`;
    case 'c':
      return `nchar(${length || 1})`;
    case 'id':
      return length === 36 ? 'uniqueidentifier' : `char(${length})`;
  }
  return db.dialect.types[field.datatype!]![0]!;
}

/** What "alter column" takes: that a column counts is said when it is made, and then it never holds nulls. */
const typeAndNull = (db: DdlContext, field: FieldJson): string =>
  dataType(db, { ...field, datatype: field.datatype === 'ai' ? 'i' : field.datatype }) +
  (holdsNoNulls(field) ? ' not null' : '');
const holdsNoNulls = (field: FieldJson): boolean => isRequired(field) || field.datatype === 'ai';

const defaultClause = (db: DdlContext, field: FieldJson): string => {
  const value = fieldDefault(db, field);
  return value === undefined ? '' : ` default ${value}`;
};

/** Drops a constraint whose name only the database knows. */
function dropFound(db: DdlContext, table: TableJson, condition: string): string {
  const name = quote(db, table.name);
  const text = db.dialect.textLiteral;
  return (
    `declare @drop nvarchar(max) = (select ${text(`alter table ${name} drop constraint `)} + quotename(name) ` +
    `from sys.objects where parent_object_id = object_id(${text(name)}) and ${condition}); ` +
    'if @drop is not null exec (@drop)'
  );
}

const dropDefault = (db: DdlContext, table: TableJson, field: FieldJson): SqlCommand[] =>
  commands(
    dropFound(
      db,
      table,
      `object_id = (select default_object_id from sys.columns where object_id = parent_object_id and name = ${db.dialect.textLiteral(field.name)})`,
    ),
  );

/** What is renamed is named as SQL names it, its new name as it is. */
const rename = (db: DdlContext, path: readonly string[], name: string, kind?: string): SqlCommand[] => {
  const text = db.dialect.textLiteral;
  return commands(
    `exec sp_rename ${text(quoteAll(db, path).join('.'))}, ${text(name)}${kind ? `, ${text(kind)}` : ''}`,
  );
};

const createTable = (db: DdlContext, table: TableJson): SqlCommand[] =>
  commands(
    tableText(
      db,
      table,
      table.fields.map((field) => ddl.fieldDefinition(db, field)),
    ),
  );

const dropPrimaryKey = (db: DdlContext, table: TableJson): string => dropFound(db, table, "type = 'PK'");

function changePrimaryKey(db: DdlContext, table: TableJson, was: TableJson): SqlCommand[] {
  const alter = `alter table ${quote(db, was.name)}`;
  const key = keyOf(db, table);
  return commands(
    dropPrimaryKey(db, was),
    ...released(table, was).map(
      (field) => `${alter} alter column ${quote(db, field.name)} ${dataType(db, field)}`,
    ),
    ...(key ? [`${alter} add primary key (${key})`] : []),
  );
}

function modifyField(db: DdlContext, table: TableJson, field: FieldJson, was: FieldJson): SchemaChange {
  if ((field.datatype === 'ai') !== (was.datatype === 'ai')) {
    throw new Error(
      `SQL Server can't let field ${field.name} of table ${table.name} begin or cease to count`,
    );
  }
  const alter = `alter table ${quote(db, table.name)}`;
  const list: SqlCommand[] = [];
  const stays = { ...field, pk: Boolean(field.pk || was.pk) }; // a column leaves the primary key with the key's change
  if (holdsNoNulls(stays) && !holdsNoNulls(was)) {
    list.push(...fillNulls(db, table, field.datatype === was.datatype ? { ...field, name: was.name } : was));
  }
  if (field.name !== was.name) list.push(...rename(db, [table.name, was.name], field.name, 'COLUMN'));
  const isAltered = typeAndNull(db, stays) !== typeAndNull(db, was);
  const hasOtherDefault = defaultClause(db, field) !== defaultClause(db, was);
  if (!isAltered && !hasOtherDefault) return list;
  if (defaultClause(db, was)) list.push(...dropDefault(db, table, field));
  if (isAltered) {
    // An index holds its columns as they are.
    const held = (table.indexes ?? []).filter(({ fields }) => fields.includes(String(was.id)));
    const then = { ...table, fields: table.fields.map((each) => (each.id === was.id ? field : each)) };
    list.push(
      ...held.flatMap((index) => ddl.dropIndex(db, table, index)),
      ...commands(`${alter} alter column ${quote(db, field.name)} ${typeAndNull(db, stays)}`),
      ...held.flatMap((index) => ddl.createIndex(db, then, index)),
    );
  }
  const value = defaultClause(db, field);
  if (value) list.push(...commands(`${alter} add${value} for ${quote(db, field.name)}`));
  return list;
}

/** The longest text that a key or an index takes. */
const longestInKey = 450;

export const ddl: Ddl = {
  ...standardDdl,
  asMade(table) {
    const { fields, fks = [], indexes = [] } = table;
    const held = new Set<string | undefined>([
      ...fks.flatMap(({ refs }) => Object.keys(refs)),
      ...indexes.flatMap((index) => index.fields),
    ]);
    const sized = fields.map((field) =>
      field.datatype === 'vc' && !fieldLength(field) && (field.pk || held.has(field.id))
        ? { ...field, maxlen: longestInKey }
        : field,
    );
    return { ...table, fields: sized };
  },
  dataType,
  fieldDefinition: (db, field) =>
    `${quote(db, field.name)} ${dataType(db, field)}${holdsNoNulls(field) ? ' not null' : ''}${defaultClause(db, field)}`,
  createTable,
  changePrimaryKey,
  modifyField,

  renameTable(db, table, was) {
    if (table.name === was.name) return [];
    return [
      ...rename(db, [was.name], table.name),
      ...(was.fks ?? []).flatMap((key) =>
        rename(db, [foreignKeyName(was, key)], foreignKeyName(table, key), 'OBJECT'),
      ),
    ];
  },
  addField(db, table, field) {
    const hasDefault = fieldDefault(db, field) !== undefined;
    if (!hasDefault && field.datatype !== 'ai') return inPlaceDdl.addField.call(this, db, table, field);
    const definition = ddl.fieldDefinition(db, { ...field, pk: false, notn: isRequired(field) });
    // The rows that are there take the default, too.
    return commands(
      `alter table ${quote(db, table.name)} add ${definition}${hasDefault ? ' with values' : ''}`,
    );
  },
  dropField: (db, table, field) => [
    ...(field.pk ? commands(dropPrimaryKey(db, table)) : []),
    ...(fieldDefault(db, field) === undefined ? [] : dropDefault(db, table, field)),
    ...commands(`alter table ${quote(db, table.name)} drop column ${quote(db, field.name)}`),
  ],

  modifyForeignKey(db, table, _oldTable, key, was) {
    if (tiesOf(key) !== tiesOf(was)) {
      return [...dropForeignKey(db, table, was), ...createForeignKey(db, table, key)];
    }
    const [name, old] = [foreignKeyName(table, key), foreignKeyName(table, was)];
    return name === old ? [] : rename(db, [old], name, 'OBJECT');
  },

  modifyIndex(db, table, index, was) {
    if (!isSameIndex(index, was)) {
      return [...this.dropIndex(db, table, was), ...this.createIndex(db, table, index)];
    }
    return index.name === was.name ? [] : rename(db, [table.name, was.name], index.name, 'INDEX');
  },
  dropIndex: (db, table, index) =>
    commands(`drop index if exists ${quote(db, index.name)} on ${quote(db, table.name)}`),

  storeSchema: (db, schema) => [
    ...commands(
      `if object_id(${db.dialect.textLiteral('z_schema')}) is null create table z_schema ([schema] nvarchar(max))`,
      'delete from z_schema',
    ),
    { sql: 'insert into z_schema values (?)', params: [JSON.stringify(schema)] },
  ],
};
