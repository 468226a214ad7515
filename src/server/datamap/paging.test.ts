import { expect, test } from 'vitest';
import { eventMap, eventQuery } from '../../../test/datamap/map.ts';
import { outcome } from '../../../test/setup/waiting.ts';
import { SQLServer } from '../database/drivers/sql-server/sql-server.ts';

test('a list shows one page more at each step, and fewer when rows go', async () => {
  const map = eventMap(...Array.from({ length: 25 }, (_, Km) => ({ Km })));
  const listBox: { moreRows?: number } = {};
  map.schema!.listBox = listBox as never;
  const next = async (): Promise<unknown[]> => {
    await outcome(map.nextPage());
    return [map.currentPageSize, listBox.moreRows];
  };
  map.pageSize = 10;
  expect([map.currentPageSize, listBox.moreRows]).toEqual([10, 1]);
  expect(await next()).toEqual([20, 2]); // another number, or the client would not hear of it
  expect(await next()).toEqual([30, 0]);
  for (const [left, limit] of [
    [24, 20],
    [19, 10],
    [9, 10],
  ] as const) {
    while (map.count > left) map.rows.find((row) => !row!.hidden)!.hidden = true;
    expect(map.currentPageSize).toBe(limit);
  }
  map.onNextPage = (event) => {
    event.increment = 50;
  };
  expect(await next()).toEqual([60, 0]);
});

test('without pages a missing row is an error', async () => {
  const map = eventMap({ Km: 1 });
  expect(await outcome(map.getRow(5))).toBeUndefined();
  await expect(outcome(map.getRow(500))).rejects.toThrow('without dataPagingMode');
});

test('rows are counted without their order, which some databases refuse in brackets', async () => {
  const store = new SQLServer();
  const sent: string[] = [];
  store._openConnection = async () =>
    ({
      run: async (sql: string) => (sent.push(sql), { rows: [{ count: 3 }] }),
      release: async () => {},
    }) as never;
  const map = Object.assign(eventMap(), { dataStore: store });
  const query = { ...eventQuery(), order: [{ expr: 'Km', from: '' }] };
  expect(await outcome(map.calcRowCount(query))).toBe(3);
  await outcome(map.calcRowCount({ ...query, top: { expr: 2 } })); // here it decides which rows there are
  expect(sent.map((sql) => sql.includes('order by'))).toEqual([false, true]);
});
