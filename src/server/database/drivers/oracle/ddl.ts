import type { Ddl, DdlContext } from '../../model/dialect.ts';
import type { FieldJson, FieldType, SqlCommand, TableJson } from '../../model/schema.ts';
import {
  commands,
  createForeignKey,
  dropForeignKey,
  fillNulls,
  foreignKeyName,
  isRenamed,
  quoteAll,
  standardDdl,
  tiesOf,
} from '../../schema/statements.ts';
import { quote, sequenceOf } from '../../sql/names.ts';
import { fieldDefault, fieldLength, fieldScale } from '../../sql/values.ts';
import { attempt, nameInUse } from './dialect.ts';

/**
 * Oracle keeps each change at once, so the next update may make it once more. What takes several statements therefore
 * passes over those that have run, and its tables come last: by their names an update knows what is made.
 */

/** What is to be dropped or renamed is not there, be it a sequence or a primary key. */
const nothingThere = [-2289, -4043, -2441] as const;
/** The column holds nulls, or holds none, as it is told to. */
const nothingNew = [-1442, -1451] as const;

function dataType(db: DdlContext, field: FieldType): string {
  const length = fieldLength(field);
  switch (field.datatype) {
    case 'i':
    case 'ai':
    case 'd':
      return `number(${length},${fieldScale(field)})`;
    case 'vc':
    case 'j':
      return length < 4000 ? `varchar2(${length || 4000} char)` : 'clob';
    // A text in a column of type "char" would only be found with all the blanks behind it.
    case 'c':
    case 'id':
      return `varchar2(${length || 1} char)`;
  }
  return db.dialect.types[field.datatype!]![0]!;
}

/** The columns of a primary key never hold nulls, whatever else is said of them. */
const isRequired = (field: FieldJson): boolean => Boolean(field.notn || field.pk);

const sequence = (db: DdlContext, table: TableJson, field: FieldJson): string =>
  quote(db, sequenceOf(table.name, field.name));

const countersIn = ({ fields }: TableJson): FieldJson[] => fields.filter(({ datatype }) => datatype === 'ai');

const createSequence = (db: DdlContext, table: TableJson, field: FieldJson): SqlCommand[] =>
  commands(attempt(`create sequence ${sequence(db, table, field)} start with 1 nocache`, nameInUse));

const dropSequence = (db: DdlContext, table: TableJson, field: FieldJson): SqlCommand[] =>
  commands(attempt(`drop sequence ${sequence(db, table, field)}`, ...nothingThere));

function createTable(db: DdlContext, table: TableJson): SqlCommand[] {
  const key = table.fields.filter(({ pk }) => pk).map(({ name }) => name);
  const lines = [
    ...table.fields.map((field) => ddl.fieldDefinition(db, field)),
    ...(key.length ? [`primary key (${quoteAll(db, key).join(', ')})`] : []),
  ];
  return [
    ...countersIn(table).flatMap((field) => createSequence(db, table, field)),
    ...commands(`create table ${quote(db, table.name)} (\n  ${lines.join(',\n  ')}\n)`),
  ];
}

function changePrimaryKey(db: DdlContext, { fields }: TableJson, was: TableJson): SqlCommand[] {
  const alter = `alter table ${quote(db, was.name)}`;
  const key = fields.filter(({ pk }) => pk).map(({ name }) => name);
  const released = fields.filter(
    (field) => !isRequired(field) && was.fields.some(({ name, pk }) => pk && name === field.name),
  );
  const steps = [
    attempt(`${alter} drop primary key`, ...nothingThere),
    ...released.map((field) => attempt(`${alter} modify ${quote(db, field.name)} null`, ...nothingNew)),
    ...(key.length
      ? [
          `execute immediate ${db.dialect.textLiteral(`${alter} add primary key (${quoteAll(db, key).join(', ')})`)};`,
        ]
      : []),
  ];
  return commands(`begin ${steps.join(' ')} end;`);
}

/** Only what changes may be said: a column can't be told again to hold no nulls. */
function modifyField(db: DdlContext, table: TableJson, field: FieldJson, was: FieldJson): SqlCommand[] {
  const [owner, name] = [quote(db, table.name), quote(db, field.name)];
  const list: SqlCommand[] = [];
  const isCounter = field.datatype === 'ai';
  if (isRenamed(db, field.name, was.name)) {
    if (was.datatype === 'ai') {
      list.push(
        ...commands(
          attempt(`rename ${sequence(db, table, was)} to ${sequence(db, table, field)}`, ...nothingThere),
        ),
      );
    }
    list.push(...commands(`alter table ${owner} rename column ${quote(db, was.name)} to ${name}`));
  }
  if (isCounter && was.datatype !== 'ai') list.push(...createSequence(db, table, field));
  const stays = { ...field, pk: Boolean(field.pk || was.pk) }; // a column leaves the primary key with the key's change
  const becomesRequired = isRequired(stays) && !isRequired(was);
  if (becomesRequired) {
    const filling = `update ${owner} set ${name} = ${sequence(db, table, field)}.nextval where ${name} is null`;
    list.push(...(isCounter ? commands(filling) : fillNulls(db, table, field)));
  }
  const value = fieldDefault(db, field);
  const changes = [
    ...(dataType(db, field) === dataType(db, was) ? [] : [dataType(db, field)]),
    ...(value === fieldDefault(db, was) ? [] : [`default ${value ?? 'null'}`]),
    ...(isRequired(stays) === isRequired(was) ? [] : [becomesRequired ? 'not null' : 'null']),
  ];
  if (changes.length) {
    list.push(
      ...commands(attempt(`alter table ${owner} modify ${name} ${changes.join(' ')}`, ...nothingNew)),
    );
  }
  return list;
}

export const ddl: Ddl = {
  ...standardDdl,
  dataType,
  fieldDefinition(db, field) {
    const value = fieldDefault(db, field);
    return (
      `${quote(db, field.name)} ${dataType(db, field)}` +
      (value === undefined ? '' : ` default ${value}`) +
      (isRequired(field) ? ' not null' : '')
    );
  },
  createTable,
  changePrimaryKey,
  modifyField,

  dropTable: (db, table) => [
    ...countersIn(table).flatMap((field) => dropSequence(db, table, field)),
    ...standardDdl.dropTable(db, table),
  ],
  renameTable(db, table, was) {
    if (!isRenamed(db, table.name, was.name)) return [];
    const name = quote(db, table.name);
    return commands(
      ...countersIn(was).map((field) =>
        attempt(`rename ${sequence(db, was, field)} to ${sequence(db, table, field)}`, ...nothingThere),
      ),
      `alter table ${quote(db, was.name)} rename to ${name}`,
      ...(was.fks ?? []).map(
        (key) =>
          `alter table ${name} rename constraint ${quote(db, foreignKeyName(was, key))} to ${quote(db, foreignKeyName(table, key))}`,
      ),
    );
  },

  addField(db, table, field) {
    const free = { ...field, pk: false, notn: isRequired(field) };
    const add = (definition: FieldJson): SqlCommand[] =>
      commands(`alter table ${quote(db, table.name)} add ${ddl.fieldDefinition(db, definition)}`);
    const isCounter = field.datatype === 'ai';
    const first = isCounter ? createSequence(db, table, field) : [];
    if (!free.notn || fieldDefault(db, field) !== undefined) return [...first, ...add(free)];
    // The rows that are there have no value yet.
    const empty = { ...free, notn: false };
    return [...first, ...add(empty), ...modifyField(db, table, free, empty)];
  },
  dropField: (db, table, field) => [
    ...(field.datatype === 'ai' ? dropSequence(db, table, field) : []),
    ...commands(`alter table ${quote(db, table.name)} drop column ${quote(db, field.name)}`),
  ],

  modifyForeignKey(db, table, _oldTable, key, was) {
    if (tiesOf(key) !== tiesOf(was)) {
      return [...dropForeignKey(db, table, was), ...createForeignKey(db, table, key)];
    }
    const [name, old] = [foreignKeyName(table, key), foreignKeyName(table, was)];
    if (!isRenamed(db, name, old)) return [];
    return commands(
      `alter table ${quote(db, table.name)} rename constraint ${quote(db, old)} to ${quote(db, name)}`,
    );
  },
  modifyIndex(db, table, index, was) {
    if (Boolean(index.un) !== Boolean(was.un) || index.fields.join() !== was.fields.join()) {
      return [...this.dropIndex(db, table, was), ...this.createIndex(db, table, index)];
    }
    if (!isRenamed(db, index.name, was.name)) return [];
    return commands(`alter index ${quote(db, was.name)} rename to ${quote(db, index.name)}`);
  },

  /** Once the table stands it is not created again: that would end the transaction in which its row changes. */
  storeSchema: (_db, schema, isThere) => [
    ...(isThere ? [] : commands(attempt('create table z_schema ("schema" clob)', nameInUse))),
    ...commands('delete from z_schema'),
    { sql: 'insert into z_schema values (?)', params: [JSON.stringify(schema)] },
  ],
};
