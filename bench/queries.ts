import { DummyDriver, Kysely, PostgresAdapter, PostgresIntrospector, PostgresQueryCompiler } from 'kysely';
import { dialect } from '../src/server/database/drivers/postgres/dialect.ts';
import type { QueryToken, SelectQuery, ValueToken } from '../src/server/database/model/query.ts';
import type { SqlContext } from '../src/server/database/model/dialect.ts';
import { compose } from '../src/server/database/sql/compose.ts';
import type { Figure } from './server-core.ts';

interface Tables {
  Evento: { Codice: string; Titolo: string; Stato: string; DataOra: string; IDGiro: string };
  Giro: { Codice: string; Nome: string; Km: number };
  Partecipante: { IDEvento: string; IDUtente: string; Stato: string };
}

const kysely = new Kysely<Tables>({
  dialect: {
    createAdapter: () => new PostgresAdapter(),
    createDriver: () => new DummyDriver(),
    createIntrospector: (db) => new PostgresIntrospector(db),
    createQueryCompiler: () => new PostgresQueryCompiler(),
  },
});

/** Two joins, five conditions, order and limit, built and compiled as an app would do it for each call. */
const withKysely = (user: string): string =>
  kysely
    .selectFrom('Evento as E')
    .innerJoin('Giro as G', 'E.IDGiro', 'G.Codice')
    .leftJoin('Partecipante as P', 'E.Codice', 'P.IDEvento')
    .select(['E.Codice', 'E.Titolo', 'E.DataOra', 'G.Nome', 'G.Km', 'P.Stato'])
    .where('E.Stato', '=', 'A')
    .where('E.DataOra', '>=', '2024-05-01')
    .where('E.DataOra', '<', '2024-06-01')
    .where('G.Km', '>', 20)
    .where('P.IDUtente', '=', user)
    .orderBy('E.DataOra', 'desc')
    .limit(50)
    .compile().sql;

const field = (from: string, expr: string): ValueToken => ({ expr, from });
const condition = (left: QueryToken, operator: string, value: unknown): QueryToken => ({
  p: [left, { expr: operator, op: true }, { value, asPar: true }],
});

/** The same select as a JSON query, which is built anew for each call too. */
const query = (user: string): SelectQuery => ({
  type: 's',
  select: [
    field('E', 'Codice'),
    field('E', 'Titolo'),
    field('E', 'DataOra'),
    field('G', 'Nome'),
    field('G', 'Km'),
    field('P', 'Stato'),
  ],
  from: [
    { expr: 'Evento', alias: 'E' },
    {
      expr: 'Giro',
      alias: 'G',
      join: 'inner join',
      p: [field('E', 'IDGiro'), { expr: '=', op: true }, field('G', 'Codice')],
    },
    {
      expr: 'Partecipante',
      alias: 'P',
      join: 'left join',
      p: [field('E', 'Codice'), { expr: '=', op: true }, field('P', 'IDEvento')],
    },
  ],
  where: [
    condition(field('E', 'Stato'), '=', 'A'),
    condition(field('E', 'DataOra'), '>=', '2024-05-01'),
    condition(field('E', 'DataOra'), '<', '2024-06-01'),
    condition(field('G', 'Km'), '>', 20),
    condition(field('P', 'IDUtente'), '=', user),
  ],
  order: [{ ...field('E', 'DataOra'), order: 'd' }],
  top: { expr: 50 },
});

const database: SqlContext = {
  dialect,
  schema: {},
  getObjDMCode: (table, field) => field ?? table ?? '',
};

const withComposer = (user: string): string => compose(database, query(user), []);

const calls = 2000;

/** Microseconds for one call. */
function round(work: (user: string) => string): number {
  const start = performance.now();
  for (let i = 0; i < calls; i++) work(`user${i}`);
  return ((performance.now() - start) * 1000) / calls;
}

/** Composing the SQL of one query takes no longer than building and compiling it with Kysely in the same run. */
export async function measureQueries(): Promise<Figure[]> {
  const best = { composer: Infinity, kysely: Infinity };
  // In turns, and the best of each: others use the machine too.
  for (let i = 0; i < 20; i++) {
    best.composer = Math.min(best.composer, round(withComposer));
    best.kysely = Math.min(best.kysely, round(withKysely));
  }
  const [measured, limit] = [best.composer, best.kysely].map((µs) => Number(µs.toFixed(1))) as [
    number,
    number,
  ];
  return [{ what: 'composing the SQL of a query, against Kysely', measured, limit, unit: 'µs' }];
}
