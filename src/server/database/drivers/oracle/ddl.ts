import type { Ddl, DdlContext } from '../../model/dialect.ts';
import type { FieldJson, FieldType, SqlCommand, TableJson } from '../../model/schema.ts';
import { inPlaceDdl, isRenamed, isRequired, keyOf, released, tableText } from '../../schema/in-place.ts';
import { commands, fillNulls, standardDdl } from '../../schema/statements.ts';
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
    case 'j': {
      const longest = db.dialect.longestText!;
      return length < longest ? `varchar2(${length || longest} char)` : 'clob';
    }
    // A text in a column of type "char" would only be found with all the blanks behind it.
    case 'c':
    case 'id':
      return `varchar2(${length || 1} char)`;
  }
  return db.dialect.types[field.datatype!]![0]!;
}

const sequence = (db: DdlContext, table: TableJson, field: FieldJson): string =>
  quote(db, sequenceOf(table.name, field.name));

const countersIn = ({ fields }: TableJson): FieldJson[] => fields.filter(({ datatype }) => datatype === 'ai');

const createSequence = (db: DdlContext, table: TableJson, field: FieldJson): SqlCommand[] =>
  commands(attempt(`create sequence ${sequence(db, table, field)} start with 1 nocache`, nameInUse));

/** A column with numbers in it counts on behind the highest. */
const countOn = (db: DdlContext, table: TableJson, field: FieldJson): SqlCommand[] =>
  commands(
    `declare highest number; begin select max(${quote(db, field.name)}) into highest from ${quote(db, table.name)}; ` +
      `execute immediate 'create sequence ${sequence(db, table, field).replaceAll("'", "''")} start with ' || ` +
      `greatest(nvl(highest, 0) + 1, 1) || ' nocache'; ` +
      `exception when others then if sqlcode <> ${nameInUse} then raise; end if; end;`,
  );

const dropSequence = (db: DdlContext, table: TableJson, field: FieldJson): SqlCommand[] =>
  commands(attempt(`drop sequence ${sequence(db, table, field)}`, ...nothingThere));

const createTable = (db: DdlContext, table: TableJson): SqlCommand[] => [
  ...countersIn(table).flatMap((field) => createSequence(db, table, field)),
  ...commands(
    tableText(
      db,
      table,
      table.fields.map((field) => ddl.fieldDefinition(db, field)),
    ),
  ),
];

function changePrimaryKey(db: DdlContext, table: TableJson, was: TableJson): SqlCommand[] {
  const alter = `alter table ${quote(db, was.name)}`;
  const key = keyOf(db, table);
  const steps = [
    attempt(`${alter} drop primary key`, ...nothingThere),
    ...released(table, was).map(({ name }) =>
      attempt(`${alter} modify ${quote(db, name)} null`, ...nothingNew),
    ),
    ...(key ? [`execute immediate ${db.dialect.textLiteral(`${alter} add primary key (${key})`)};`] : []),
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
  if (isCounter && was.datatype !== 'ai') list.push(...countOn(db, table, field));
  if (!isCounter && was.datatype === 'ai') list.push(...dropSequence(db, table, field));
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
  ...inPlaceDdl,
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
  renameTable: (db, table, was) => [
    ...(isRenamed(db, table.name, was.name) ? countersIn(table) : []).flatMap((field) =>
      commands(
        attempt(`rename ${sequence(db, was, field)} to ${sequence(db, table, field)}`, ...nothingThere),
      ),
    ),
    ...inPlaceDdl.renameTable(db, table, was),
  ],

  addField(db, table, field) {
    const added = inPlaceDdl.addField.call(this, db, table, field) as SqlCommand[];
    return field.datatype === 'ai' ? [...createSequence(db, table, field), ...added] : added;
  },
  dropField: (db, table, field) => [
    ...(field.datatype === 'ai' ? dropSequence(db, table, field) : []),
    ...commands(`alter table ${quote(db, table.name)} drop column ${quote(db, field.name)}`),
  ],

  /** Once the table stands it is not created again: that would end the transaction in which its row changes. */
  storeSchema: (_db, schema, isThere) => [
    ...(isThere ? [] : commands(attempt('create table z_schema ("schema" clob)', nameInUse))),
    ...commands('delete from z_schema'),
    { sql: 'insert into z_schema values (?)', params: [JSON.stringify(schema)] },
  ],
};
