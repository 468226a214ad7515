import { expect, test } from 'vitest';
import type { Database } from '../../src/server/database/database.ts';
import type { QueryToken, RowSchema } from '../../src/server/database/model/query.ts';
import { byChance, type Chance } from '../setup/chance.ts';
import { outcome } from '../setup/waiting.ts';
import { queries } from './queries.ts';

/** An operation and what it gives. Its operands may be operations, too, and so on. */
interface Operation {
  token: QueryToken;
  value: number | boolean;
}

const operators = {
  '+': (a: number, b: number) => a + b,
  '-': (a: number, b: number) => a - b,
  '*': (a: number, b: number) => a * b,
  '=': (a: number, b: number) => a === b,
  '<': (a: number, b: number) => a < b,
  and: (a: boolean, b: boolean) => a && b,
  or: (a: boolean, b: boolean) => a || b,
};

/** A token with its operands, or a list with the operator between them: both mean the same. */
function operation(chance: Chance, kinds: readonly (keyof typeof operators)[], depth: number): Operation {
  const expr = chance.pick(depth > 0 ? kinds : kinds.filter((kind) => kind !== 'and' && kind !== 'or'));
  const inner = expr === 'and' || expr === 'or' ? conditions : numbers;
  const [one, other] = [0, 1].map((): Operation => {
    if (inner === conditions || (depth > 0 && chance.below(2))) return operation(chance, inner, depth - 1);
    const value = chance.below(4);
    return { token: { expr: value || '0' }, value };
  }) as [Operation, Operation];
  const p = [one.token, other.token];
  const token = chance.below(2) ? { expr, op: true, p } : { p: [one.token, { expr, op: true }, other.token] };
  const value = operators[expr](one.value as never, other.value as never);
  if (typeof value === 'number' || chance.below(3)) return { token, value };
  return { token: { expr: 'not', op: true, p: [token] }, value: !value };
}
const numbers = ['+', '-', '*'] as const;
const conditions = ['=', '<', 'and', 'or'] as const;

/** Runs the table of queries on a real database that holds its rows. `open` gives a new object for it. */
export function describeQueries(open: () => Database): void {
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

  byChance('operators mean the same in whatever others they stand', 20, async (chance) => {
    const made = Array.from({ length: 20 }, () => operation(chance, conditions, 3));
    const select = made.map(({ token }, i): QueryToken => {
      const [yes, no] = [{ expr: 1 }, { expr: '0' }];
      return { expr: 'if', funct: true, p: [token, yes, no], alias: `V${i}` };
    });
    const db = open();
    const sql = db.createSqlStatement({ type: 's', select });
    const { rows } = await outcome(db.executeSQL(sql, true));
    expect(Object.values(rows[0]!).map(Number), sql).toEqual(made.map(({ value }) => Number(value)));
  });
}
