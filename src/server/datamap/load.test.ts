import { beforeEach, expect, test, vi } from 'vitest';
import { eventMap, eventQuery } from '../../../test/datamap/map.ts';
import { turns } from '../../../test/setup/session.ts';
import { outcome } from '../../../test/setup/waiting.ts';
import { wait, type Resumer } from '../../shared/coroutine.ts';
import type { Row, SelectQuery } from '../database/model/query.ts';
import type { Database } from '../database/database.ts';
import type { DataMap } from './datamap.ts';

/** The loads that wait for their answer, with the queries that they would run. */
let asked: { query: SelectQuery; answer: Resumer<Row[]> }[] = [];
beforeEach(() => {
  asked = [];
});

/** A data map whose queries the test answers, as a collection's remote loads are. */
function scripted(...rows: Row[]): DataMap {
  const map = eventMap(...rows);
  map.execQuery = function* (query) {
    return yield* wait<Row[]>((answer) => void asked.push({ query: query as SelectQuery, answer }));
  };
  map.getResultCount = (result) => (result as unknown as Row[]).length;
  map.getResultRow = (result, i) => (result as unknown as Row[])[i]!;
  return map;
}

/** Answers the load that was asked for last. */
async function answer(...values: number[]): Promise<void> {
  await turns();
  asked.pop()!.answer(rows(...values));
  await turns();
}

const kms = (map: DataMap): unknown[] => map.rows.map((row) => row?.['Km']);
const rows = (...values: number[]): Row[] => values.map((Km) => ({ Km }));

test('of two loads the newer one wins on a screen, whichever answers first', async () => {
  for (const [parentElement, expected] of [
    [{}, 2],
    [undefined, 1],
  ] as const) {
    const map = scripted();
    Object.assign(map, { parentElement });
    const both = Promise.all([outcome(map.load()), outcome(map.load())]);
    await turns();
    const [first, second] = asked.splice(0);
    second!.answer(rows(2));
    first!.answer(rows(1));
    await both;
    expect(kms(map)).toEqual([expected]);
    expect(map.loadingData).toBe(false);
  }
});

test('a page that arrives after a reload is not mixed with the new rows', async () => {
  const map = scripted();
  Object.assign(map, { parentElement: {}, dataPagingMode: 1, dataPageSize: 2 });
  map.load();
  await answer(1, 2);
  const page = outcome(map.loadPage(1));
  await turns();
  const late = asked.pop()!;
  map.reload();
  await answer(5, 6);
  late.answer(rows(3, 4));
  expect(await page).toBe(0);
  expect(kms(map)).toEqual([5, 6]);
  const next = outcome(map.loadPage(1));
  await answer(7);
  expect(await next).toBe(1);
  expect(kms(map)).toEqual([5, 6, 7]);
});

test('a list asks for pages until one is not full', async () => {
  const map = scripted();
  const listBox = { moreRows: 0 };
  map.schema!.listBox = listBox as never;
  Object.assign(map, { dataPagingMode: 1, dataPageSize: 2, pageSize: 2 });
  map.load();
  await answer(1, 2);
  expect(listBox.moreRows).toBeGreaterThan(0);
  map.nextPage();
  await answer(3, 4);
  await answer(5); // fetched ahead
  expect([map.currentPageSize, listBox.moreRows > 0]).toEqual([4, true]);
  map.nextPage();
  await turns(10);
  expect([map.currentPageSize, listBox.moreRows, asked.length]).toEqual([6, 0, 0]);
});

test('what a load asks of the database', async () => {
  const map = scripted();
  map.addFilter('Km', '5');
  const options = { maxRows: 10, offset: '4' as never, orderBy: 'Titolo desc' };
  map.load(options);
  await turns();
  const { query } = asked[0]!;
  expect(query).toMatchObject({
    where: [{ p: [{}, { expr: '=' }, {}] }],
    order: [{ expr: 'Titolo', from: 'E', order: 'd' }],
    top: { expr: 10 },
    offset: { expr: 4 },
  });
  expect(map.query).toEqual(eventQuery());
});

test.each([
  [{ maxRows: '1; drop table Evento' }],
  [{ offset: -1 }],
  [{ page: 1.5 }],
  [{ page: 4e7, pagingMode: 2, lastRow: { Km: 1 } }],
  [{ pagingMode: 1, pageSize: '2 union select' }],
  [{ pagingMode: 'x', pageSize: 2 }],
])('a load with %j is refused', async (options) => {
  const map = scripted();
  const onError = vi.fn();
  map.onError = onError;
  await expect(outcome(map.load(options as never))).rejects.toThrow(/whole number|no paging mode|no page/);
  expect(onError).toHaveBeenCalledOnce();
  expect(asked).toEqual([]);
});

test('a hook may change the query of one load, skip it or fail it', async () => {
  const map = scripted(...rows(1));
  const steps: string[] = [];
  map.afterLoad = () => void steps.push('after');
  map.beforeLoad = (query) => void (query as SelectQuery).where?.push({ expr: 'Km > 3' });
  (map.query as SelectQuery).where = [];
  map.load();
  await turns();
  expect(asked[0]!.query.where).toHaveLength(1);
  expect((map.query as SelectQuery).where).toHaveLength(0);
  await answer(2);

  // a hook of the older form, with a callback
  map.beforeLoad = ((_: unknown, done: Resumer<boolean>) => setImmediate(() => done(true))) as never;
  await outcome(map.reload());
  expect([asked.length, kms(map), steps]).toEqual([0, [2], ['after', 'after']]);

  map.beforeLoad = function* () {
    yield* wait<void>((done) => done(null, new Error('not now')));
  };
  await expect(outcome(map.reload())).rejects.toThrow('not now');
  expect(kms(map)).toEqual([2]);
});

test('a reload keeps the current row in its place, a failed one leaves nothing', async () => {
  const map = scripted();
  map.load();
  await answer(1, 2, 3, 4, 5, 6);
  map.position = 5;
  const onPositionChange = vi.fn();
  map.onPositionChange = onPositionChange;
  map.reload();
  await answer(7, 8, 9);
  expect(onPositionChange.mock.calls).toEqual([[5, 2]]);

  let answered = false;
  map.load((() => (answered = true)) as never); // loaded: it answers at once
  expect([answered, asked.length]).toEqual([true, 0]);

  const failing = outcome(map.reload());
  const onError = vi.fn();
  map.onError = onError;
  await turns();
  const gone = new Error('gone');
  asked.pop()!.answer(null, gone);
  await expect(failing).rejects.toThrow('gone');
  expect([map.length, map.loaded, map.position, map.loadingData]).toEqual([0, false, null, false]);
  expect(onError).toHaveBeenCalledWith(gone, { source: 'load' });
});

test('a search widens until it finds rows; a newer text ends it', async () => {
  const map = scripted();
  const criteria = (): unknown[] =>
    Object.values(map.schema!.columns).flatMap(({ name, filters }) => filters.map(({ v }) => [name, v]));
  map.search('mon');
  await turns();
  expect(criteria()).toEqual([['Titolo', '=mon']]);
  await answer();
  expect(criteria()).toEqual([['Titolo', 'mon*']]);
  const late = asked.pop()!;
  map.search('val*');
  await turns();
  late.answer([]);
  await turns();
  expect(asked).toHaveLength(1);
  expect(criteria()).toEqual([['Titolo', 'val*']]);
  await answer(1);
  expect([kms(map), asked, map.searching]).toEqual([[1], [], false]);
  map.search();
  await turns();
  expect(criteria()).toEqual([]);
});

test('a text with a wildcard is looked for once; a search that is ended early leaves none running', async () => {
  const map = scripted();
  map.search('val*');
  await answer();
  expect([asked, map.searching]).toEqual([[], false]);
  map.search('mon');
  await turns();
  map.search();
  await answer(1);
  await answer(2);
  expect(map.searching).toBe(false); // or no load would tell the widgets again
});

test('the callback of a failed load gets the map too, once the query has run', async () => {
  const map = scripted();
  const [done, gone] = [vi.fn(), new Error('gone')];
  map.reload(done);
  await turns();
  asked.pop()!.answer(null, gone);
  map.beforeLoad = () => {
    throw gone;
  };
  map.load({}, done);
  await turns();
  expect(done.mock.calls).toEqual([
    [map, gone],
    [undefined, gone],
  ]);
});

test('a map loads by itself as soon as it has a query and a database, whichever comes last', async () => {
  for (const last of ['query', 'dataStore'] as const) {
    const map = scripted();
    const given = { query: eventQuery(), dataStore: { schema: {} } as Database };
    Object.assign(map, { autoLoad: true, query: null });
    Object.assign(map, last === 'query' ? { dataStore: given.dataStore } : { query: given.query });
    await turns();
    expect(asked).toHaveLength(0);
    Object.assign(map, { [last]: given[last] });
    await answer(1);
    expect([kms(map), asked.length]).toEqual([[1], 0]);
  }
});

test.each([
  [{ query: null }, 'Unable to load data without query: the data map rides has none'],
  [{ query: 'select 1' }, 'No database for the query of the data map rides'],
])('a load with %j says which map lacks something', async (given, message) => {
  const map: DataMap = Object.assign(eventMap(), { name: 'rides', ...given });
  await expect(outcome(map.load())).rejects.toThrow(message);
});
