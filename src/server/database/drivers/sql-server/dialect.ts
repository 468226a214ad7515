import type { Dialect } from '../../model/dialect.ts';
import { functionTable } from '../../sql/functions.ts';
import { quoteString } from '../../sql/names.ts';
import { readInUTC } from '../../sql/rows.ts';
import { standardDialect } from '../../sql/standard.ts';
import { keywords } from './keywords.ts';

const functions = functionTable({
  '%': { expr: '@1 % @2', op: true },
  // A bracket opens a list of characters, and is one in such a list.
  'like escaped': { expr: "@1 like replace(@2, '[', '[[]') escape '\\'", op: true },
  'not like escaped': { expr: "@1 not like replace(@2, '[', '[[]') escape '\\'", op: true },
  '||': { expr: '@1 + @2', op: true },

  stdDev: { expr: 'STDEV(@1)', aggr: true },
  variance: { expr: 'VAR(@1)', aggr: true },

  now: { expr: 'SYSDATETIMEOFFSET()' }, // "getdate" doesn't say in which zone it is
  today: { expr: 'convert(datetime,round(convert(float,getdate()),0,1))' },
  time: { expr: 'convert(datetime,convert(varchar,getdate(),8))' },
  toDate: {
    expr: "convert(datetime,cast((@3) as varchar)+'/'+cast((@2) as varchar)+'/'+cast((@1) as varchar),103)",
  },
  toTime: {
    expr: "convert(datetime, cast('1970-01-01' as varchar)+' '+cast((@1) as varchar)+':'+cast((@2) as varchar)+':'+cast((@3) as varchar),20)",
  },
  year: { expr: 'YEAR(@1)' },
  month: { expr: 'MONTH(@1)' },
  day: { expr: 'DAY(@1)' },
  hour: { expr: 'DATEPART(hour, @1)' },
  minute: { expr: 'DATEPART(minute, @1)' },
  second: { expr: 'DATEPART(second, @1)' },
  weekDay: { expr: 'DATEPART(weekday, @1)' },
  yearDay: { expr: 'DATEPART(dayofyear, @1)' },
  week: { expr: 'DATEPART(week, @1)' },
  getDate: {
    expr: "convert(datetime,cast(DAY(@1) as varchar)+'/'+cast(MONTH(@1) as varchar)+'/'+cast(YEAR(@1) as varchar),103)",
  },

  int: { expr: 'ROUND(@1, 0, 1)' },
  ceil: { expr: 'CEILING(@1)' },
  floor: { expr: 'FLOOR(@1)' },
  round: { expr: 'ROUND(@1, @2, 0)' },
  trunc: { expr: 'ROUND(@1, @2, 1)' },
  ln: { expr: 'LOG(@1)' },
  log10: { expr: 'LOG10(@1)' },

  length: { expr: 'LEN(@1)' },
  left: { expr: 'SUBSTRING(@1,1,@2)' },
  right: { expr: 'RIGHT(@1,@2)' },
  substr: { expr: 'SUBSTRING(@1, @2, @3)' },
  spaces: { expr: 'SPACE(@1)' },
  replicate: { expr: 'REPLICATE(LEFT(@1, 1), @2)' },
  lpad: { expr: 'RIGHT(REPLICATE(SUBSTRING(@3, 1, 1), @2) + @1, @2)' },
  rpad: { expr: 'SUBSTRING(@1 + REPLICATE(SUBSTRING(@3, 1, 1), @2), 1, @2)' },
  find: { expr: 'CHARINDEX(@1, @2, @3)', last: '1' },
  blobSize: { expr: 'DATALENGTH(@1)' },
});

/** A text that keeps what the server's code page lacks. */
const textLiteral = (text: string): string => `N${quoteString(text)}`;

const actions = ['c', 'd', 'n', 'l'] as const;

export const dialect: Dialect = {
  ...standardDialect,
  types: {
    i: ['int', 'bigint', 'smallint', 'tinyint'],
    f: ['float', 'real'],
    d: ['decimal', 'money', 'numeric', 'smallmoney'],
    vc: ['nvarchar', 'varchar'],
    c: ['nchar', 'char'],
    bl: ['varbinary(max)', 'image', 'binary', 'varbinary'],
    cl: ['nvarchar(max)', 'ntext', 'text'],
    b: ['bit'],
    da: ['date'],
    // As exact as a Date: a page that begins behind the last time read would bring its row again.
    ti: ['time(3)', 'time'],
    dt: ['datetimeoffset(3)', 'datetimeoffset', 'datetime', 'datetime2', 'smalldatetime', 'timestamp'],
    id: ['uniqueidentifier'],
    ai: ['identity'],
    j: ['nvarchar', 'varchar'],
  },
  keywords,
  functions,
  defaultSchema: 'dbo',
  quoteName: (name) => `[${name.replaceAll(']', ']]')}]`,
  textLiteral,
  booleanWords: { true: '1', false: '0' },
  readers: { dt: readInUTC },
  placeholder: (place) => `@P${place}`,
  numberedPlaceholders: true,
  writesNulls: true,
  rowLimits({ limit, offset, isOrdered, isUnion }) {
    if (offset === undefined && !isUnion) return { first: `top ${limit}` };
    const rows = limit === undefined ? '' : ` fetch next ${limit} rows only`;
    return { last: `${isOrdered ? '' : 'order by 1 '}offset ${offset ?? 0} rows${rows}` };
  },
  nullsAreLeast: true,
  page: (sql, limit, offset) => `${sql} offset ${offset} rows  fetch next ${limit} rows only`,
  deletesByAlias: true,
  foreignKeyActions: { update: actions, delete: actions },
  // A deadlock, and a lock that was not given; a database that only reads, or has no room.
  isPassing: ({ number }) => [1205, 1222, 3906, 1105, 9002].includes(number as number),
  savepoints: {
    set: (name) => `save transaction ${name}`,
    undo: (name) => `rollback transaction ${name}`,
  },
  messages: {
    // Another session that creates the table at the same moment wins, and this one goes on with it.
    create: (table) => [
      `if object_id(${textLiteral(table)}) is null begin try
  create table ${table}(id int identity not null primary key, uid char(24) unique, device nvarchar(max), sender nvarchar(max), topics nvarchar(max), body nvarchar(max), ts datetimeoffset(3) default SYSDATETIMEOFFSET(), expire datetimeoffset(3));
  insert into ${table}(ts) values (null)
end try begin catch
  if error_number() <> 2714 throw
end catch`,
    ],
    exists: (name) => `select name from sys.tables where lower(name) = ${textLiteral(name.toLowerCase())}`,
  },
};
