import type {
  JsonQuery,
  QueryToken,
  SelectQuery,
  ValueToken,
} from '../../src/server/database/model/query.ts';
import type { SchemaJson } from '../../src/server/database/model/schema.ts';

/** One table of queries for all databases: the SQL that each gets, and the rows that all must give. */
export interface QueryCase {
  what: string;
  query: JsonQuery;
  /** A line of the SQL each; SQLite's only where they differ. */
  sql: { postgres: string[]; sqlite?: string[] };
  parameters?: unknown[];
  rows?: Record<string, unknown>[];
}

export const schema: SchemaJson = {
  name: 'DBTest',
  type: 'DBTest',
  tables: [
    {
      name: 'Eventi',
      fields: [
        { name: 'Codice', datatype: 'i', pk: true, notn: true },
        { name: 'Titolo', datatype: 'vc', maxlen: 50 },
        { name: 'Km', datatype: 'f' },
        { name: 'Data', datatype: 'dt' },
        { name: 'Chiuso', datatype: 'b' },
        { name: 'order', datatype: 'i' },
      ],
    },
    {
      name: 'Partecipanti',
      fields: [
        { name: 'ID', datatype: 'ai', pk: true },
        { name: 'IDEvento', datatype: 'i' },
        { name: 'Nome', datatype: 'vc', maxlen: 50 },
        { name: 'Quota', datatype: 'd' },
      ],
    },
  ],
};

const row = (table: string, values: Record<string, unknown>): JsonQuery => ({
  type: 'i',
  table,
  select: Object.entries(values).map(([field, locVar]) => ({ field, locVar })),
});

/** What the tables hold. */
export const rows: JsonQuery[] = [
  row('Eventi', {
    Codice: 1,
    Titolo: "L'alba",
    Km: 12.34567,
    Data: new Date('2024-05-01T06:00:00Z'),
    Chiuso: false,
    order: 2,
  }),
  row('Eventi', {
    Codice: 2,
    Titolo: 'Notturna',
    Km: 20,
    Data: new Date('2024-06-01T20:00:00Z'),
    Chiuso: true,
    order: 1,
  }),
  row('Eventi', { Codice: 3, Titolo: 'Alta via', Km: null, Data: null, Chiuso: false, order: 3 }),
  row('Partecipanti', { IDEvento: 1, Nome: 'Ada', Quota: 5 }),
  row('Partecipanti', { IDEvento: 1, Nome: 'Bruno', Quota: 7.5 }),
  row('Partecipanti', { IDEvento: 2, Nome: 'Ada', Quota: 10 }),
];

const f = (expr: string, from = ''): ValueToken => ({ expr, from });
const op = (expr: string): QueryToken => ({ expr, op: true });
const sql = (expr: string | number): QueryToken => ({ expr });
const value = (locVar: unknown): QueryToken => ({ locVar });
const list = (...p: QueryToken[]): QueryToken => ({ p });
const call = (expr: string, ...p: QueryToken[]): ValueToken => ({ expr, funct: true, p });
const count: QueryToken = { expr: 'count', funct: true, aggr: true, p: [sql('*')], alias: 'N' };
const from = (expr: string, more = {}) => ({ expr, ...more });
const select = (query: Omit<SelectQuery, 'type'>): SelectQuery => ({ type: 's', ...query });

const subquery = (query: Omit<SelectQuery, 'type' | 'select'> & { select: QueryToken[] }): QueryToken =>
  query;

export const queries: QueryCase[] = [
  {
    what: 'conditions, order, limit and offset',
    query: select({
      select: [f('Codice'), f('order')],
      from: [from('Eventi')],
      where: [
        { expr: '>=', op: true, p: [sql('Codice'), sql(1)] },
        list(f('Titolo'), op('<>'), value("L'alba")),
      ],
      order: [{ expr: 2, order: 'd' }, list(f('Codice'), sql('desc'))],
      top: sql(10),
      offset: value('1'),
    }),
    sql: {
      postgres: [
        'select ',
        '  Codice,',
        '  "order"',
        'from',
        '  Eventi',
        'where',
        '  Codice >= 1',
        "  and  Titolo <> 'L''alba'",
        'order by',
        '  2 desc,',
        '  Codice desc',
        'limit 10 offset 1',
      ],
    },
    rows: [{ Codice: 2, order: 1 }],
  },
  {
    what: 'joined tables with aliases, and a parameter',
    query: select({
      distinct: true,
      select: [f('Titolo', 'E'), { expr: 'Nome', from: 'P', alias: 'Chi è' }],
      from: [
        from('Eventi', { alias: 'E' }),
        from('Partecipanti', {
          alias: 'P',
          join: 'inner join',
          p: [f('Codice', 'E'), op('='), f('IDEvento', 'P')],
        }),
      ],
      where: [list(f('Quota', 'P'), op('>'), { value: 6, asPar: true, dt: 'd' })],
      order: [sql(1)],
    }),
    sql: {
      postgres: [
        'select distinct',
        '  E.Titolo,',
        '  P.Nome as "Chi è"',
        'from',
        '  Eventi E',
        '  inner join Partecipanti P on  E.Codice = P.IDEvento',
        'where',
        '   P.Quota > $1',
        'order by',
        '  1',
      ],
      sqlite: [
        'select distinct',
        '  E.Titolo,',
        '  P.Nome as "Chi è"',
        'from',
        '  Eventi E',
        '  inner join Partecipanti P on  E.Codice = P.IDEvento',
        'where',
        '   P.Quota > ?',
        'order by',
        '  1',
      ],
    },
    parameters: [6],
    rows: [
      { Titolo: "L'alba", 'Chi è': 'Bruno' },
      { Titolo: 'Notturna', 'Chi è': 'Ada' },
    ],
  },
  {
    what: 'groups by every item that does not aggregate, and moves conditions on groups',
    query: select({
      select: [f('Nome'), { locVar: 'x', alias: 'X' }, { ...call('upper', f('Nome')), alias: 'U' }, count],
      from: [from('Partecipanti')],
      where: [{ expr: '>', p: [call('count', sql('*')), sql(1)] }, list(f('Quota'), op('<'), sql(100))],
    }),
    sql: {
      postgres: [
        'select',
        '  Nome,',
        "  'x' as X,",
        '  UPPER(Nome) as U,',
        '  count(*) as N',
        'from',
        '  Partecipanti',
        'where',
        '   Quota < 100',
        'group by',
        '  Nome,',
        '  UPPER(Nome)',
        'having',
        '  count(*) > 1',
      ],
    },
    rows: [{ Nome: 'Ada', X: 'x', U: 'ADA', N: 2 }],
  },
  {
    what: 'parameters inside grouped items',
    query: select({
      select: [{ ...call('coalesce', f('Km'), { value: 0, asPar: true, dt: 'f' }), alias: 'K' }, count],
      from: [from('Eventi')],
      group: [],
      order: [sql(1)],
    }),
    sql: {
      postgres: [
        'select',
        '  COALESCE(Km, $1) as K,',
        '  count(*) as N',
        'from',
        '  Eventi',
        'group by',
        '  COALESCE(Km, $1)',
        'order by',
        '  1',
      ],
      sqlite: [
        'select',
        '  COALESCE(Km, ?) as K,',
        '  count(*) as N',
        'from',
        '  Eventi',
        'group by',
        '  COALESCE(Km, ?)',
        'order by',
        '  1',
      ],
    },
    parameters: [0],
    rows: [
      { K: 0, N: 1 },
      { K: 12.34567, N: 1 },
      { K: 20, N: 1 },
    ],
  },
  {
    what: 'an "or" stays inside its condition',
    query: select({
      select: [f('Codice')],
      from: [from('Eventi')],
      where: [
        list(f('Codice'), op('='), sql(1), op('or'), f('Codice'), op('='), sql(2)),
        list(f('Chiuso'), op('='), sql('true')),
      ],
    }),
    sql: {
      postgres: [
        'select',
        '  Codice',
        'from',
        '  Eventi',
        'where',
        '  ( Codice =  1 or  Codice = 2)',
        '  and  Chiuso = true',
      ],
      sqlite: [
        'select',
        '  Codice',
        'from',
        '  Eventi',
        'where',
        '  ( Codice =  1 or  Codice = 2)',
        '  and  Chiuso = 1',
      ],
    },
    rows: [{ Codice: 2 }],
  },
  {
    what: 'subqueries see the outer tables',
    query: select({
      select: [f('Codice', 'E')],
      from: [from('Eventi', { alias: 'E' })],
      where: [
        list(
          op('not'),
          op('exists'),
          subquery({
            select: [sql(1)],
            from: [from('Partecipanti')],
            where: [list(f('IDEvento'), op('='), f('Codice', 'E'))],
          }),
        ),
      ],
    }),
    sql: {
      postgres: [
        'select',
        '  E.Codice',
        'from',
        '  Eventi E',
        'where',
        '   not  exists (select',
        '    1',
        '  from',
        '    Partecipanti',
        '  where',
        '     IDEvento = E.Codice)',
      ],
    },
    rows: [{ Codice: 3 }],
  },
  {
    what: 'a union, ordered as a whole',
    query: select({
      select: [{ ...f('Titolo'), alias: 'T' }],
      from: [from('Eventi')],
      where: [list(f('Codice'), op('in'), value([1, 2]))],
      union: { all: true, ...select({ select: [f('Nome')], from: [from('Partecipanti')] }) },
      order: [sql(1)],
      top: value(2),
    }),
    sql: {
      postgres: [
        'select ',
        '  Titolo as T',
        'from',
        '  Eventi',
        'where',
        '   Codice in (1,2)',
        'union all',
        'select',
        '  Nome',
        'from',
        '  Partecipanti',
        'order by',
        '  1',
        'limit 2',
      ],
    },
    rows: [{ T: 'Ada' }, { T: 'Ada' }],
  },
  {
    what: 'a floating-point number equals its decimal form',
    query: select({
      select: [f('Codice')],
      from: [from('Eventi')],
      where: [
        list(f('Km'), op('='), value(12.34567)),
        list(f('Km'), op('='), { value: 12.34567, asPar: true, dt: 'f' }),
      ],
    }),
    sql: {
      postgres: [
        'select',
        '  Codice',
        'from',
        '  Eventi',
        'where',
        '   Km ::text::numeric = 12.34567',
        '  and  Km = $1',
      ],
      sqlite: ['select', '  Codice', 'from', '  Eventi', 'where', '   Km = 12.34567', '  and  Km = ?'],
    },
    parameters: [12.34567],
    rows: [{ Codice: 1 }],
  },
  {
    what: 'between, and parts of dates',
    query: select({
      select: [
        { ...call('year', f('Data')), alias: 'Y' },
        { ...call('find', value('t'), f('Titolo')), alias: 'F' },
        { ...call('right', f('Titolo'), sql(2)), alias: 'R' },
      ],
      from: [from('Eventi')],
      where: [
        list(f('Codice'), sql('between'), sql(1), op('and'), value(2)),
        list(f('Data'), op('>'), call('toDate', sql(2024), sql(5), sql(20))),
        list(f('Data'), op('>'), call('toDate', sql(2024), f('Codice'), sql(1))),
      ],
    }),
    sql: {
      postgres: [
        'select',
        '  EXTRACT(YEAR FROM "Data") as Y,',
        "  POSITION('t' IN Titolo) as F,",
        '  SUBSTRING(Titolo FROM (LENGTH(Titolo)-(2)+1) for (2)) as R',
        'from',
        '  Eventi',
        'where',
        '   Codice between 1 and 2',
        '  and  "Data" > DATE \'2024-5-20\'',
        '  and  "Data" > MAKE_DATE(CAST(2024 AS INTEGER), CAST(Codice AS INTEGER), CAST(1 AS INTEGER))',
      ],
      sqlite: [
        'select',
        "  CAST(STRFTIME('%Y', Data) as integer) as Y,",
        "  INSTR(Titolo, 't') as F,",
        '  SUBSTR(Titolo, -(2), 2) as R',
        'from',
        '  Eventi',
        'where',
        '   Codice between 1 and 2',
        "  and  Data > DATE((2024)||'-'||SUBSTR('0'||(5),-2)||'-'||SUBSTR('0'||(20),-2))",
        "  and  Data > DATE((2024)||'-'||SUBSTR('0'||(Codice),-2)||'-'||SUBSTR('0'||(1),-2))",
      ],
    },
    rows: [{ Y: 2024, F: 3, R: 'na' }],
  },
  {
    what: 'an insert that gives its new key',
    query: {
      type: 'i',
      table: 'Partecipanti',
      counter: 'ID',
      select: [
        { field: 'IDEvento', expr: 0 },
        { field: 'Nome', value: "D'Este", asPar: true, dt: 'vc' },
        { field: 'Quota', locVar: undefined },
      ],
    },
    sql: {
      postgres: [
        'insert into Partecipanti (',
        '  IDEvento,',
        '  Nome,',
        '  Quota',
        ') values (',
        '  0,',
        '  $1,',
        '  null',
        ') returning ID as counter',
      ],
      sqlite: [
        'insert into Partecipanti (',
        '  IDEvento,',
        '  Nome,',
        '  Quota',
        ') values (',
        '  0,',
        '  ?,',
        '  null',
        ')',
      ],
    },
    parameters: ["D'Este"],
  },
  {
    what: 'an insert of selected rows',
    query: {
      type: 'i',
      table: 'Partecipanti',
      select: [{ field: 'IDEvento' }, { field: 'Nome' }],
      subquery: select({ select: [f('Codice'), f('Titolo')], from: [from('Eventi')] }),
    },
    sql: {
      postgres: [
        'insert into Partecipanti (',
        '  IDEvento,',
        '  Nome',
        ')',
        'select',
        '  Codice,',
        '  Titolo',
        'from',
        '  Eventi',
      ],
    },
  },
  {
    what: 'an update',
    query: {
      type: 'u',
      table: 'Eventi',
      select: [
        { field: 'Chiuso', value: 1, asPar: true, dt: 'b' },
        { field: 'order', p: [f('order'), op('+'), sql(1)] },
      ],
      where: [list(f('Codice'), op('='), { value: 3, asPar: true, dt: 'i' })],
    },
    sql: {
      postgres: [
        'update Eventi set',
        '  Chiuso = $1,',
        '  "order" =  "order" + 1',
        'where',
        '   Codice = $2',
      ],
      sqlite: ['update Eventi set', '  Chiuso = ?,', '  "order" =  "order" + 1', 'where', '   Codice = ?'],
    },
    parameters: [true, 3],
  },
  {
    what: 'a delete',
    query: {
      type: 'd',
      table: 'Partecipanti',
      alias: 'P',
      where: [list(f('Nome', 'P'), op('like'), value('BRU%')), { expr: 'is not null', p: [f('ID')] }],
    },
    sql: {
      postgres: ['delete from Partecipanti P', 'where', "   P.Nome ILIKE 'BRU%'", '  and ID is not null'],
      sqlite: ['delete from Partecipanti as P', 'where', "   P.Nome like 'BRU%'", '  and ID is not null'],
    },
  },
  {
    what: 'a statement of pieces',
    query: { custom: [sql('select '), { expr: '+', p: [sql(1), sql(2)] }, sql(' as "N"')] },
    sql: { postgres: ['select 1 + 2 as "N"'] },
    rows: [{ N: 3 }],
  },
];
