import { expect, test } from 'vitest';
import type { Database } from '../../src/server/database/database.ts';
import type { JsonQuery, RowSchema } from '../../src/server/database/model/query.ts';
import { byChance } from '../setup/chance.ts';
import { outcome } from '../setup/waiting.ts';
import { AnyQuery } from './any-query.ts';
import { queries } from './queries.ts';

/** Runs the table of queries on a real database that holds its rows. `open` gives a new object for it. */
export function describeQueries(open: () => Database, mixesGroups = true): void {
  test.each(queries)('$what', async ({ query, rows: expected }) => {
    const db = open();
    const parameters: unknown[] = [];
    const sql = db.createSqlStatement(query, parameters);
    if (!expected) {
      await outcome(db.beginTransaction());
      expect(await outcome(db.executeSQL(sql, false, parameters))).toBeGreaterThan(0);
      if (query.type === 'i' && query.counter) expect(db.getLastInsertId()).toBeGreaterThan(3);
      return outcome(db.rollbackTransaction());
    }
    const result = await outcome(db.executeSQL(sql, true, parameters));
    const columns: RowSchema['columns'] = {};
    for (const [name, value] of Object.entries(expected[0]!)) {
      columns[name] = { datatype: typeof value === 'number' ? 'f' : 'vc' };
    }
    expect(result.rows.map((_, i) => db.getRow(result, i, { columns }))).toEqual(expected);
  });

  describeAnyQueries(open, mixesGroups);
}

const inOrder = (values: number[]): number[] => values.sort((a, b) => a - b);

/** Runs a query and gives its text, and the first column that it reads. */
async function run(db: Database, query: JsonQuery): Promise<{ sql: string; found: number[] }> {
  const parameters: unknown[] = [];
  const sql = db.createSqlStatement(query, parameters);
  const { rows } = await outcome(db.runSQL(sql, query.type === 's', parameters)).catch((error: Error) => {
    error.message += `\n${sql}`;
    throw error;
  });
  return { sql, found: inOrder(rows.map((row) => Number(Object.values(row)[0]))) };
}

/** Compares what queries of all kinds give, and what they leave, with what they mean. */
export function describeAnyQueries(open: () => Database, mixesGroups = true): void {
  byChance('whatever stands in whatever else, a query gives the rows that it means', 200, async (chance) => {
    const { query, rows } = new AnyQuery(chance, mixesGroups).select(undefined, 3);
    const { sql, found } = await run(open(), { type: 's', ...query });
    expect(found, sql).toEqual(inOrder(rows({})));
  });

  byChance('whatever stands in a change, it leaves the rows that it means', 100, async (chance) => {
    const { query, table, field, values } = new AnyQuery(chance, mixesGroups).change(2);
    const db = open();
    const all: JsonQuery = { type: 's', select: [{ expr: field, from: '' }], from: [{ expr: table }] };
    await outcome(db.beginTransaction());
    try {
      const { sql } = await run(db, query);
      expect((await run(db, all)).found, sql).toEqual(inOrder(values));
    } finally {
      await outcome(db.rollbackTransaction());
    }
  });
}
