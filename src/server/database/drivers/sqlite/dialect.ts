import { fromHex, toHex } from '../../../../shared/bytes.ts';
import type { Dialect } from '../../model/dialect.ts';
import type { FunctionTable } from '../../model/query.ts';
import { functionTable } from '../../sql/functions.ts';
import { quoteString } from '../../sql/names.ts';
import { limitedPage, standardDialect } from '../../sql/standard.ts';
import { keywords } from './keywords.ts';

/** SQLite has no types for dates: they are texts, as the parameters write them, and its functions read them. */
const part = (format: string): { expr: string } => ({ expr: `CAST(STRFTIME('${format}', @1) as integer)` });

/** A text of so many times the same piece: twice as many zeros as bytes, each replaced. */
const repeated = (count: string, piece: string): string =>
  `REPLACE(HEX(ZEROBLOB((${count})/2+1)),'0',${piece})`;
const twoDigits = (number: string): string => `SUBSTR('0'||(${number}),-2)`;

const functions: FunctionTable = {
  '%': { expr: '@1 % @2', op: true },
  // What has no text is written as it stands in the query.
  all: { op: true },
  any: { op: true },
  stddev: { aggr: true },
  variance: { aggr: true },
  cot: { expr: '(1/TAN(@1))' },

  now: { expr: "STRFTIME('%Y-%m-%dT%H:%M:%fZ','now')" },
  today: { expr: "DATE('now','localtime')" },
  time: { expr: "STRFTIME('%H:%M:%f','now','localtime')" },
  toDate: { expr: `DATE((@1)||'-'||${twoDigits('@2')}||'-'||${twoDigits('@3')})` },
  toTime: { expr: `TIME(${twoDigits('@1')}||':'||${twoDigits('@2')}||':'||${twoDigits('@3')})||'.000'` },
  year: part('%Y'),
  month: part('%m'),
  day: part('%d'),
  hour: part('%H'),
  minute: part('%M'),
  second: part('%S'),
  weekDay: part('%w'),
  yearDay: part('%j'),
  // The week that holds the nearest Thursday.
  week: { expr: "((STRFTIME('%j', DATE(@1, '-3 days', 'weekday 4')) - 1) / 7 + 1)" },
  getDate: { expr: "DATE(@1,'localtime')" },
  getTime: { expr: "TIME(@1,'localtime')" },

  // Its own ceil and floor are missing in many builds.
  int: { expr: 'CAST(@1 as integer)' },
  ceil: { expr: '(CAST(@1 as integer) + ((@1) > CAST(@1 as integer)))' },
  floor: { expr: '(CAST(@1 as integer) - ((@1) < CAST(@1 as integer)))' },
  round: { expr: 'ROUND(@1, @2)' },
  sign: { expr: 'CASE WHEN @1>0 THEN 1 WHEN @1<0 THEN -1 WHEN @1=0 THEN 0 END' },

  left: { expr: 'SUBSTR(@1, 1, @2)' },
  right: { expr: 'SUBSTR(@1, -(@2), @2)' },
  substr: { expr: 'SUBSTR(@1, @2, @3)' },
  spaces: { expr: `SUBSTR(${repeated('@1', "' '")},1,@1)` },
  replicate: { expr: `SUBSTR(${repeated('@2', '@1')},1,@2)` },
  lpad: { expr: `SUBSTR(SUBSTR(${repeated('@2', '@3')},1,MAX((@2)-LENGTH(@1),0))||@1,1,@2)` },
  rpad: { expr: `SUBSTR(@1||${repeated('@2', '@3')},1,@2)` },
  find: { expr: 'INSTR(@2, @1)' },
};

export const dialect: Dialect = {
  ...standardDialect,
  types: {
    i: ['integer'],
    f: ['real'],
    d: ['decimal'],
    vc: ['varchar'],
    c: ['character'],
    bl: ['blob'],
    cl: ['text'],
    b: ['boolean'],
    da: ['date'],
    ti: ['datetime'],
    dt: ['datetime'],
    id: ['character'],
    ai: ['integer'],
    j: ['varchar'],
  },
  keywords,
  functions: functionTable(functions),
  booleanWords: { true: '1', false: '0' },

  // Messages to the phone's plugin carry no bytes, so these travel as hexadecimal text both ways.
  bytesLiteral: (bytes) => `x'${toHex(bytes)}'`,
  selectTemplates: { bl: 'CASE WHEN @1 is null THEN @1 ELSE HEX(@1) END' },
  readers: { bl: (value) => (value instanceof Uint8Array ? value : fromHex(String(value))) },

  nullsAreLeast: true,
  /** Rows can only be skipped behind a limit, and -1 is none. */
  rowLimits: ({ limit = -1, offset }) => ({
    last: `limit ${limit}${offset === undefined ? '' : ` offset ${offset}`}`,
  }),
  page: limitedPage,
  upsertInto: 'insert or replace into ',
  // Of its errors a phone's plugin gives only the text.
  isPassing: ({ message }) =>
    /disk is full|disk I\/O|readonly database|is locked|out of memory|Deadlock timeout/.test(String(message)),
  messages: {
    create: (table) => [
      `create table if not exists ${table}(id integer primary key autoincrement, uid char(24) unique, device text, ` +
        'sender text, topics text, body text, ' +
        "ts datetime default (datetime(CURRENT_TIMESTAMP,'localtime')), expire datetime)",
      `insert or ignore into ${table} (id, ts) values (1, null)`,
    ],
    // Only a table that has numbered a row is listed here.
    exists: (name) => `select seq from sqlite_sequence where name = ${quoteString(name)}`,
    ownNumbers: true,
    readsOpenWork: true,
  },
};
