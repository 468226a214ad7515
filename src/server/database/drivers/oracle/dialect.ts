import type { Dialect } from '../../model/dialect.ts';
import { functionTable } from '../../sql/functions.ts';
import { quoteString } from '../../sql/names.ts';
import { readInUTC } from '../../sql/rows.ts';
import { standardDialect } from '../../sql/standard.ts';
import { keywords } from './keywords.ts';

const now = 'CAST(SYS_EXTRACT_UTC(SYSTIMESTAMP) AS DATE)'; // the columns are in UTC

const functions = functionTable({
  '%': { expr: 'MOD(@1, @2)', op: true },
  '&': { expr: 'BITAND(@1, @2)', op: true },
  '|': { expr: '(@1 + @2 - BITAND(@1, @2))', op: true },
  like: { expr: 'LOWER(@1) like LOWER(@2)', op: true },
  'not like': { expr: 'LOWER(@1) not like LOWER(@2)', op: true },
  'like escaped': { expr: "LOWER(@1) like LOWER(@2) escape '\\'", op: true },
  'not like escaped': { expr: "LOWER(@1) not like LOWER(@2) escape '\\'", op: true },

  now: { expr: now },
  today: { expr: 'TRUNC(SYSDATE)' },
  time: { expr: "TO_DATE('1970-01-01 ' || TO_CHAR(SYSDATE, 'HH24:MI:SS'), 'YYYY-MM-DD HH24:MI:SS')" },
  toDate: { expr: "TO_DATE((@3)||'/'||(@2)||'/'||(@1),'dd/mm/yyyy')" },
  toTime: { expr: "TO_DATE('1970-01-01'||' '||(@1)||':'||(@2)||':'||(@3),'YYYY-MM-DD HH24:mi:ss')" },
  year: { expr: "TO_NUMBER(TO_CHAR(@1, 'yyyy'))" },
  month: { expr: "TO_NUMBER(TO_CHAR(@1, 'mm' ))" },
  day: { expr: "TO_NUMBER(TO_CHAR(@1, 'dd'))" },
  hour: { expr: "TO_NUMBER(TO_CHAR(@1, 'HH24'))" },
  minute: { expr: "TO_NUMBER(TO_CHAR(@1, 'mi'))" },
  second: { expr: "TO_NUMBER(TO_CHAR(@1, 'ss'))" },
  weekDay: { expr: "TO_NUMBER(TO_CHAR(@1, 'd'))" },
  yearDay: { expr: "TO_NUMBER(TO_CHAR(@1, 'ddd'))" },
  week: { expr: "TO_NUMBER( TO_CHAR ( @1, 'IW' ) )" },
  getDate: {
    expr: "TO_DATE(TO_NUMBER(TO_CHAR(@1, 'dd'))||'/'||TO_NUMBER(TO_CHAR(@1, 'mm' ))||'/'||TO_NUMBER(TO_CHAR(@1, 'yyyy')),'dd/mm/yyyy')",
  },

  int: { expr: 'TRUNC(@1)' },
  ceil: { expr: 'CEIL(@1)' },
  floor: { expr: 'FLOOR(@1)' },
  round: { expr: 'ROUND(@1, @2)' },
  trunc: { expr: 'TRUNC(@1, @2)' },
  log10: { expr: 'LOG(10, @1)' },
  cot: { expr: '(1/TAN(@1))' },

  left: { expr: 'SUBSTR(@1, 1, @2)' },
  right: { expr: 'SUBSTR(@1, -(@2))' },
  substr: { expr: 'SUBSTR(@1, @2, @3)' },
  spaces: { expr: "LPAD(' ', @1)" },
  replicate: { expr: "SUBSTR(RPAD('.', (@2)+1, SUBSTR(@1, 1, 1)), 2)" },
  lpad: { expr: 'LPAD(@1, @2, SUBSTR(@3, 1, 1))' },
  rpad: { expr: 'RPAD(@1, @2, SUBSTR(@3, 1, 1))' },
  find: { expr: 'INSTR(@2, @1, @3)', last: '1' },
  coalesce: { expr: 'NVL(@1, @2)' },
  blobSize: { expr: 'dbms_lob.getlength(@1)' },
});

/** Runs a statement that may have run before: then it fails with one of these numbers, which is fine. */
export const attempt = (sql: string, ...fine: number[]): string =>
  `begin execute immediate ${quoteString(sql)}; ` +
  `exception when others then if sqlcode not in (${fine.join(', ')}) then raise; end if; end;`;

/** Something of that name is there already. */
export const nameInUse = -955;

/** A name as the composer writes it. */
const column = (name: string): string => (keywords.has(name.toUpperCase()) ? `"${name}"` : name);

const messageColumns = [
  'id number(9) not null primary key',
  `${column('uid')} varchar2(24) unique`,
  ...['device', 'sender', 'topics'].map((name) => `${column(name)} varchar2(4000)`),
  `${column('body')} nclob`,
  `${column('ts')} date default ${now}`,
  `${column('expire')} date`,
].join(', ');

/** The form of dates in texts, both ways; each connection is told. */
export const dateFormat = 'YYYY-MM-DD HH24:MI:SS';
export const dateText = (value: Date): string => value.toISOString().slice(0, 19).replace('T', ' ');

const schemaHere = "sys_context('userenv', 'current_schema')";

export const dialect: Dialect = {
  ...standardDialect,
  longestText: 4000,
  types: {
    i: ['number'],
    f: ['binary_double', 'binary_float', 'float'],
    d: ['decimal'],
    vc: ['varchar2', 'nvarchar2'],
    c: ['char', 'nchar'],
    bl: ['blob'],
    cl: ['nclob', 'clob'],
    b: ['number(1)'],
    da: ['date'],
    ti: ['date'],
    dt: ['date'],
    id: ['varchar2'],
    j: ['nclob', 'clob'],
  },
  keywords,
  functions,
  foldsCase: (name) => name.toUpperCase() !== name,
  blankText: ' ',
  booleanWords: { true: '1', false: '0' },
  dateTime: dateText,
  timeOfDay: (clock) => `1970-01-01 ${clock.slice(0, 8)}`,
  readers: { dt: readInUTC },
  placeholder: (place) => `:P${place}`,
  numberedPlaceholders: true,
  rowLimits: ({ limit, offset }) => ({
    last: [
      ...(offset === undefined ? [] : [`offset ${offset} rows`]),
      ...(limit === undefined ? [] : [`fetch next ${limit} rows only`]),
    ].join(' '),
  }),
  page: (sql, limit, offset) =>
    `select * from (select rownum rnum, a.* from (${sql}) a where rownum <= ${offset + limit}) where rnum > ${offset}`,
  nextKey: (sequence) => `${sequence}.nextval`,
  returning: (counter) => ` returning ${counter} into :counter`,
  bindsCommands: true,
  foreignKeyActions: { update: [], delete: ['c', 'l'] },
  // Locks and deadlocks; a server that only reads, or has no room.
  isPassing: ({ errorNum }) => [54, 60, 30006, 16000, 257, 1653, 1654, 1691].includes(errorNum as number),
  keepsSchemaChanges: true,
  savepoints: {
    set: (name) => `savepoint ${name}`,
    undo: (name) => `rollback to savepoint ${name}`,
  },
  messages: {
    create: (table) => [
      attempt(`create sequence ${table}_id start with 2 nocache`, nameInUse),
      `begin execute immediate ${quoteString(`create table ${table}(${messageColumns})`)}; ` +
        `execute immediate ${quoteString(`insert into ${table}(id, ts) values (1, null)`)}; ` +
        `exception when others then if sqlcode <> ${nameInUse} then raise; end if; end;`,
    ],
    exists: (name) =>
      `select table_name from all_tables where owner = ${schemaHere} and lower(table_name) = ${quoteString(name.toLowerCase())}`,
  },
};
