import type { Dialect } from '../model/dialect.ts';
import { functionTable } from './functions.ts';
import { quoteString } from './names.ts';

/** A page of a select, for the products that know "limit". */
export const limitedPage = (sql: string, limit: number, offset: number): string =>
  `select * from (${sql}) a limit ${limit} offset ${offset}`;

/** What databases have in common. A product's dialect begins with these and replaces what differs. */
export const standardDialect: Dialect = {
  types: {
    i: ['integer'],
    f: ['float'],
    d: ['decimal'],
    vc: ['nvarchar'],
    c: ['nchar'],
    bl: ['blob'],
    cl: ['clob'],
    j: ['varchar'],
  },
  keywords: new Set(),
  functions: functionTable(),
  defaultSchema: '',
  quoteChar: '"',
  textLiteral: quoteString,
  placeholder: () => '?',
  numberedPlaceholders: false,
  rowLimits: ({ limit, offset }) => ({
    last: [
      ...(limit === undefined ? [] : [`limit ${limit}`]),
      ...(offset === undefined ? [] : [`offset ${offset}`]),
    ].join(' '),
  }),
  isPassing: () => false,
  savepoints: {
    set: (name) => `savepoint ${name}`,
    release: (name) => `release savepoint ${name}`,
    undo: (name) => `rollback to savepoint ${name}`,
  },
  messages: {
    create: () => [],
    exists: (name) =>
      `select table_name from INFORMATION_SCHEMA.TABLES where table_type = 'BASE TABLE' and table_name = ${quoteString(name)}`,
  },
};
