/*
 * Compares loading a table into a data map with the same query sent through the bare client. The
 * columns table is the common source: it gives the SQL that fills the sample and the types that
 * the map is told to expect. The limit is no fixed time but follows from the client's best run on
 * the same machine.
 */
import pg from 'pg';
import { Session } from '../src/server/core/session/session.ts';
import type { DataType } from '../src/server/core/locale/datatypes.ts';
import { Postgres } from '../src/server/database/drivers/postgres/postgres.ts';
import type { DataMap } from '../src/server/datamap/datamap.ts';
import '../src/server/datamap/register.ts';
import { outcome, timed, withDatabase } from './database.ts';
import type { Figure } from './server-core.ts';

const count = 10_000;

/** Twenty columns as a table of the club has them. */
const columns: [DataType, string, string][] = [
  ['i', 'integer', 'n'],
  ...Array.from({ length: 10 }, (): [DataType, string, string] => [
    'vc',
    'varchar(50)',
    "'Text of row ' || n",
  ]),
  ['i', 'integer', 'n % 100'],
  ['i', 'integer', 'null'],
  ['d', 'decimal(10,2)', 'n / 100.0'],
  ['f', 'real', 'n / 3.0'],
  ['b', 'boolean', 'n % 2 = 0'],
  ['da', 'date', "date '2024-01-01' + n % 365"],
  ['dt', 'timestamp with time zone', "timestamp '2024-01-01' + n * interval '1 hour'"],
  ['id', 'char(24)', "lpad(n::text, 24, '0')"],
  ['cl', 'text', "repeat('x', 100)"],
];
/**
 * C0 to C19, by position in columns. The table, the bare query and the map all use these names, so
 * a column can be added in columns alone.
 */
const names = columns.map((_, i) => `C${i}`);

function newMap(address: string): DataMap {
  const session = new Session('bench');
  session.locale.timeZone = 'Europe/Rome';
  const db = new Postgres(session as never);
  db.setOptions(address);
  // Select list and schema come from the same names in the same order, which gives each value the
  // type of its own column. The rows are only fetched by reload.
  return db.prepare({
    qry: { type: 's', select: names.map((expr) => ({ expr, from: '' })), from: [{ expr: 'Sample' }] },
    sch: { p: names.map((name, i) => ({ name, datatype: columns[i]![0], unbound: false })) },
  }) as unknown as DataMap;
}

/** Loading many rows into a data map takes at most 2.5 times what the database's client needs for them. */
export const measureDataMaps = (): Promise<Figure[]> =>
  withDatabase(async (address) => {
    const client = new pg.Client(address);
    await client.connect();
    // The server makes the rows itself from the numbers 1 to 10,000. Row 250, for example, has 50
    // in C11 and 2.50 in C13.
    await client.query(`create table Sample as select ${columns.map(([, type, value], i) => `(${value})::${type} as C${i}`).join()}
      from generate_series(1, ${count}) n`);
    const query = `select ${names.join()} from Sample`;
    const map = newMap(address);
    // Infinity makes the first run the best one so far, whatever it takes.
    const best = { bare: Infinity, map: Infinity };
    // In turns, and the best of each: others use the machine too.
    for (let i = 0; i < 20; i++) {
      best.bare = Math.min(best.bare, await timed(() => client.query(query)));
      best.map = Math.min(best.map, await timed(() => outcome(map.reload())));
    }
    await client.end();
    // After twenty reloads the map must hold 10,000 rows, which also shows that a reload replaces
    // the rows and does not append to them.
    if (map.length !== count) throw new Error(`The map has ${map.length} rows`);
    return [
      {
        what: 'loading 10,000 rows into a data map, against the client',
        measured: best.map,
        limit: best.bare * 2.5,
        unit: 'ms',
      },
    ];
  });
