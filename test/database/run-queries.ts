import { expect, test } from 'vitest';
import type { Database } from '../../src/server/database/database.ts';
import type { RowSchema } from '../../src/server/database/model/query.ts';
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

/** Compares what queries of all kinds give with what they mean. */
export function describeAnyQueries(open: () => Database, mixesGroups = true): void {
  byChance('whatever stands in whatever else, a query gives the rows that it means', 200, async (chance) => {
    const { query, rows } = new AnyQuery(chance, mixesGroups).select(undefined, 3);
    const [db, parameters] = [open(), []];
    const sql = db.createSqlStatement({ type: 's', ...query }, parameters);
    const result = await outcome(db.executeSQL(sql, true, parameters)).catch((error: Error) => {
      error.message += `\n${sql}`;
      throw error;
    });
    const found = result.rows.map((row) => Number(Object.values(row)[0]));
    const inOrder = (values: number[]): number[] => values.sort((a, b) => a - b);
    expect(inOrder(found), sql).toEqual(inOrder(rows({})));
  });
}
