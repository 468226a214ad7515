import initSqlite from '@sqlite.org/sqlite-wasm';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PhoneApp } from '../../../test/setup/phone-app.ts';
import { lend } from '../../web/phone/host.ts';
import './phone.ts';

/** A phone whose statements take a moment, so that they overlap. */
Object.assign(globalThis, { sqlite3ApiConfig: { warn() {} } });
const sqlite = await initSqlite();
const states: string[] = [];
lend({
  sqlite: {
    async open(name) {
      await moment();
      const database = new sqlite.oo1.DB(':memory:');
      states.push(`open ${name}`);
      return {
        async query(sql) {
          await moment();
          const rows = database.exec({ sql, rowMode: 'object', returnValue: 'resultRows' });
          return { rows, affectedRows: Number(database.changes()) };
        },
        async close() {
          states.push(`close ${name}`);
          database.close();
        },
      };
    },
    remove: async (name) => void states.push(`remove ${name}`),
  },
});
const moment = () => new Promise((resolve) => setTimeout(resolve, 2));

const club = new PhoneApp();
let id: string;
const ask = (sql: string) => club.ask('sqlite', 'query', { id, sql });
const tell = (sql: string) => club.tell('sqlite', 'query', { id, sql });
const open = async (name: string) => (await club.ask('sqlite', 'openDatabase', { name })).result as string;

beforeEach(async () => {
  id = await open('main');
  await ask('create table t (n unique)');
  states.length = 0;
});
afterEach(async () => {
  club.stop();
  await vi.waitUntil(() => states.includes('close main'));
});
const numbers = async () => (await ask('select n from t order by n')).result.rows.map(({ n }: any) => n);

test('all who open a database share it, also when they come at once', async () => {
  const ids = await Promise.all([open('other'), open('other')]);
  expect(ids[1]).toBe(ids[0]);
  const close = () => club.ask('sqlite', 'closeDatabase', { id: ids[0] });
  expect(await close()).toEqual({ result: 'ok' });
  expect(states).toEqual(['open other']);
  // Whoever opens it while it closes gets a new one.
  const [closed, next] = await Promise.all([close(), open('other')]);
  expect([closed, next === ids[0]]).toEqual([{ result: 'ok' }, false]);
  expect(states).toEqual(['open other', 'close other', 'open other']);
  expect(await close()).toEqual({ error: 'database not open' });
  expect(await club.ask('sqlite', 'deleteDatabase', { name: '../x' })).toEqual({ error: 'SECURITY_ERR' });
});

test('a transaction is kept whole or not at all, though nobody waits for its writes', async () => {
  tell('insert into t values (1)');
  tell('insert into t values (1)'); // fails outside any transaction, and must not undo the next one
  await ask('begin');
  tell('insert into t values (2)');
  tell('insert into t values (3)');
  expect(await ask('commit')).toHaveProperty('result');
  expect(await numbers()).toEqual([1, 2, 3]);

  const begun = await ask('begin');
  expect(await ask('begin')).toEqual(begun);
  tell('insert into t values (4)');
  tell('insert into t values (3)');
  expect((await ask('commit')).error).toContain('UNIQUE');
  expect(await ask('commit')).toEqual({ result: { rows: [], affectedRows: 0 } });
  expect(await numbers()).toEqual([1, 2, 3]);
});

test('a transaction that the phone has ended by itself does not last for ever', async () => {
  await ask('insert into t values (1)');
  await ask('begin');
  tell('insert or rollback into t values (1)');
  expect((await ask('commit')).error).toContain('UNIQUE');
  await ask('begin');
  await ask('insert into t values (2)');
  await ask('rollback');
  expect(await numbers()).toEqual([1]);
});

test('the log tells what was done, while it is on', async () => {
  club.tell('sqlite', 'logStart');
  tell('insert into t values (1)');
  await ask('begin');
  club.tell('sqlite', 'logStop');
  await ask('commit');
  const { result } = await club.ask('sqlite', 'logGet');
  const [insert, waited] = result;
  expect(insert).toMatchObject({ cmd: 'query', sql: 'insert into t values (1)', olc: 0, rows: 1 });
  expect(insert.dur).toBeGreaterThan(0);
  expect(waited).toMatchObject({ sql: 'begin', error: 'waiting 5ms for other queries', count: 1, olc: 1 });
  expect(result.at(-1)).toMatchObject({ sql: 'begin', olc: 0 });
  club.tell('sqlite', 'logClear');
  expect(await club.ask('sqlite', 'logGet')).toEqual({ result: undefined });
});

test('an app that stops leaves no database open', async () => {
  void open('late');
  tell('insert into t values (1)');
  club.stop();
  await vi.waitUntil(() => states.length === 3);
  expect(states.sort()).toEqual(['close late', 'close main', 'open late']);
  expect(await ask('select 1')).toEqual({ error: 'database not open' });
});
