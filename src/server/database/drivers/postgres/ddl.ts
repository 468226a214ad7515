import { classDT } from '../../model/datatypes.ts';
import type { Ddl, DdlContext } from '../../model/dialect.ts';
import type { FieldJson, FieldType, SqlCommand, TableJson } from '../../model/schema.ts';
import {
  folded,
  inPlaceDdl,
  isRenamed,
  isRequired,
  keyOf,
  released,
  tableText,
} from '../../schema/in-place.ts';
import { commands, fillNulls, standardDdl } from '../../schema/statements.ts';
import { quote } from '../../sql/names.ts';
import { fieldDefault, fieldLength, fieldScale } from '../../sql/values.ts';

/** PostgreSQL changes every table in place. */

const integers = ['smallint', 'integer', 'bigint'] as const;
const serials = ['smallserial', 'serial', 'bigserial'] as const;
const bySize = (names: readonly [string, string, string], length: number): string =>
  names[length < 5 ? 0 : length < 10 ? 1 : 2];

function dataType(db: DdlContext, field: FieldType): string {
  const length = fieldLength(field);
  switch (field.datatype) {
    case 'i':
      return bySize(integers, length);
    case 'ai':
      return bySize(serials, length);
    case 'f':
      return length < 8 ? 'real' : 'double precision';
    case 'd':
      return `decimal(${length},${fieldScale(field)})`;
    case 'vc':
      return length ? `varchar(${length})` : 'text';
    case 'c':
      return `char(${length || 1})`;
    case 'id':
      return length === 36 ? 'uuid' : `char(${length})`;
  }
  return db.dialect.types[field.datatype!]![0]!;
}

const createTable = (db: DdlContext, table: TableJson): SqlCommand[] =>
  commands(
    tableText(
      db,
      table,
      table.fields.map((field) => ddl.fieldDefinition(db, field)),
    ),
    ...(db.dbnamePrefix
      ? [`alter table ${quote(db, table.name)} owner to ${quote(db, db.dbnamePrefix)}`]
      : []),
  );

/** The key's present name is only known in the database. */
function changePrimaryKey(db: DdlContext, now: TableJson, was: TableJson): SqlCommand[] {
  const table = quote(db, was.name);
  const text = db.dialect.textLiteral(table);
  const key = keyOf(db, now);
  return commands(
    [
      'DO $$',
      'DECLARE pkname TEXT;',
      'BEGIN',
      ` pkname := (SELECT conname FROM pg_constraint WHERE conrelid = ${text}::regclass AND contype = 'p');`,
      ' IF pkname IS NOT NULL THEN',
      `  EXECUTE 'ALTER TABLE ' || ${text} || ' DROP CONSTRAINT ' || quote_ident(pkname);`,
      ' END IF;',
      ...(key ? [` ALTER TABLE ${table} ADD PRIMARY KEY (${key});`] : []),
      'END $$',
    ].join('\n'),
    ...released(now, was).map(({ name }) => `alter table ${table} alter ${quote(db, name)} drop not null`),
  );
}

// ---- Fields ----

const sequenceOf = (db: DdlContext, table: TableJson, field: FieldJson): string => {
  const name = `${folded(db, table.name)}_${folded(db, field.name)}_seq`;
  return /^[a-z_]\w*$/.test(name) && name === name.toLowerCase() ? name : `"${name.replaceAll('"', '""')}"`;
};

const texts: readonly string[] = ['vc', 'c', 'cl', 'id'];

/** A field as a value of its new type. For a text there is no cast: that would cut off what is too long. */
function recast(name: string, from: FieldJson, to: FieldJson, type: string): string {
  const value = converted(name, from, to);
  const isText = texts.includes(to.datatype) && type !== 'uuid';
  return isText ? value : `cast(${value} as ${type})`;
}

/** A field in terms of another datatype. */
function converted(name: string, from: FieldJson, to: FieldJson): string {
  const [source, target] = [classDT(from.datatype), classDT(to.datatype)];
  if (target === 'j' && source !== 's') return `to_json(${name})`; // a text is cast, as it holds JSON
  if (source === 'b') return `case ${name} when true then '1' when false then '0' end`;
  if (source === 'dt' && target === 'n') return `extract(epoch from ${name})`;
  if (source === 'n' && to.datatype === 'dt') return `to_timestamp( ${name})`;
  if (source === 'n' && target === 'b') return `${name} <> 0`;
  return name;
}

function changeType(db: DdlContext, table: TableJson, field: FieldJson, was: FieldJson): string[] {
  const [owner, name] = [quote(db, table.name), quote(db, field.name)];
  const alter = `alter table ${owner} alter ${name}`;
  const sequence = sequenceOf(db, table, field);
  const isOther = field.datatype !== was.datatype;
  const oldDefault = fieldDefault(db, was);
  const setType = (type: string): string[] => [
    // A default that does not fit the new type would hold up the change.
    ...(isOther && oldDefault !== undefined && oldDefault !== fieldDefault(db, field)
      ? [`${alter} drop default`]
      : []),
    `${alter} set data type ${type}${isOther ? ` using ${recast(name, was, field, type)}` : ''}`,
  ];

  if (field.datatype !== 'ai') {
    return [
      ...setType(dataType(db, field)),
      ...(was.datatype === 'ai' ? [`${alter} drop default`, `drop sequence if exists ${sequence}`] : []),
    ];
  }
  const type = bySize(integers, fieldLength(field));
  const regclass = db.dialect.textLiteral(sequence);
  if (!isOther) {
    if (type === bySize(integers, fieldLength(was))) return [];
    return [...setType(type), `alter sequence if exists ${sequence} as ${type}`];
  }
  return [
    ...(was.datatype === 'i' ? [] : setType(type)),
    `create sequence ${sequence}`,
    ...(db.dbnamePrefix ? [`alter sequence ${sequence} owner to ${quote(db, db.dbnamePrefix)}`] : []),
    `alter sequence ${sequence} owned by ${owner}.${name}`, // it goes when the field goes
    // A sequence begins with 1, and takes nothing below.
    `select setval(${regclass}, max(${name})) from ${owner} having max(${name}) > 0`,
    `${alter} set default nextval(${regclass})`,
  ];
}

function modifyField(db: DdlContext, table: TableJson, field: FieldJson, was: FieldJson): SqlCommand[] {
  const [owner, name] = [quote(db, table.name), quote(db, field.name)];
  const alter = `alter table ${owner} alter ${name}`;
  const list: SqlCommand[] = [];
  if (isRenamed(db, field.name, was.name)) {
    list.push(...commands(`alter table ${owner} rename column ${quote(db, was.name)} to ${name}`));
  }
  const isOther = field.datatype !== was.datatype;
  if (isOther || fieldLength(field) !== fieldLength(was) || fieldScale(field) !== fieldScale(was)) {
    list.push(...commands(...changeType(db, table, field, was)));
  }
  const value = fieldDefault(db, field);
  if (value !== fieldDefault(db, was) && !(field.datatype === 'ai' && isOther)) {
    list.push(...commands(`${alter} ${value === undefined ? 'drop default' : `set default ${value}`}`));
  }
  if (isRequired(field) && !isRequired(was)) {
    list.push(...fillNulls(db, table, field), ...commands(`${alter} set not null`));
  }
  // A field that leaves the primary key stays required until the key is gone.
  if (!isRequired(field) && isRequired(was) && !was.pk) list.push(...commands(`${alter} drop not null`));
  return list;
}

export const ddl: Ddl = {
  ...standardDdl,
  ...inPlaceDdl,
  dataType,
  createTable,
  changePrimaryKey,
  modifyField,

  dropIndex: (db, _table, index) => commands(`drop index if exists ${quote(db, index.name)}`),
};
