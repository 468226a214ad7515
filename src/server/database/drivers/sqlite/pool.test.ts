import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Resumer } from '../../../../shared/coroutine.ts';
import type { SqlClient } from '../../model/dialect.ts';
import { nativeStore, type SqlitePlugin } from './native-store.ts';
import { SQLitePool } from './pool.ts';

/** The shell's side of the phone's SQLite, without a database: it notes what arrives and answers at once. */
class FakePlugin implements SqlitePlugin {
  readonly sent: string[] = [];
  failing = '';
  heldError: string | undefined;

  openDatabase(name: string, done: Resumer<string>): void {
    this.sent.push(`open ${name}`);
    done('id1');
  }
  closeDatabase(id: string, done: Resumer<unknown>): void {
    this.sent.push(`close ${id}`);
    done('ok');
  }
  query(_id: string, sql: string, _parameters: readonly unknown[], done?: Resumer<any>): void {
    this.sent.push(sql + (done ? '' : ' (no answer)'));
    let error = sql === this.failing ? 'it fails' : undefined;
    if (!done) this.heldError = error;
    else if (sql === 'commit') error = this.heldError;
    done?.(error ? null : { rows: [{ n: 1 }], affectedRows: 2, insertId: 7 }, error);
  }
}

let phone: FakePlugin;
let pool: SQLitePool;
let one: SqlClient;
let other: SqlClient;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  phone = new FakePlugin();
  pool = new SQLitePool('DBTest', 'Native');
  one = await pool.connect(nativeStore(phone));
  other = await pool.connect(nativeStore(phone));
  phone.sent.length = 0;
});
afterEach(() => void vi.useRealTimers());

const write = (client: SqlClient, sql: string) => client.run(sql, [], false);

test('while one holds the transaction, the writes of others wait in their order, and reads go on', async () => {
  await one.begin();
  const waiting = [write(other, 'w1'), other.begin().then(() => write(other, 'w2'))];
  await other.run('r', [], true);
  expect(await write(one, 'w')).toEqual({ rows: [], rowsAffected: 1 });
  expect(phone.sent).toEqual(['begin', 'r', 'w (no answer)']);

  await one.commit();
  const late = write(one, 'w3');
  await Promise.all(waiting);
  await other.rollback();
  await late;
  expect(phone.sent.slice(3)).toEqual(['commit', 'w1', 'begin', 'w2 (no answer)', 'rollback', 'w3']);
});

test('who waits too long gets an error, and the transaction goes on', async () => {
  await one.begin();
  const outcome = expect(write(other, 'w')).rejects.toThrow('Deadlock timeout');
  await vi.advanceTimersByTimeAsync(30_000);
  await outcome;
  await one.commit();
  expect(phone.sent).toEqual(['begin', 'commit']);
});

test('a write that failed unseen fails the commit, and leaves the database free', async () => {
  phone.failing = 'w';
  await one.begin();
  await write(one, 'w');
  await expect(one.commit()).rejects.toThrow('it fails');
  await other.begin();
  await one.rollback(); // its own transaction is over
  expect(phone.sent).toEqual(['begin', 'w (no answer)', 'commit', 'rollback', 'begin']);
});

test('a connection that is given back is used again, or closed after a while', async () => {
  await one.release();
  await vi.advanceTimersByTimeAsync(29_000);
  one = await pool.connect(nativeStore(phone));
  await one.release();
  await vi.advanceTimersByTimeAsync(29_000);
  expect(phone.sent).toEqual([]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(phone.sent).toEqual(['close id1']);
  expect(pool.connections).toEqual([]);
});

test('answers of the phone', async () => {
  expect(await write(one, ' Insert into t')).toEqual({ rows: [{ n: 1 }], rowsAffected: 2, insertId: 7 });
  expect(await write(one, 'update t')).toEqual({ rows: [{ n: 1 }], rowsAffected: 2, insertId: undefined });
  await one.begin();
  await write(one, 'rollback to savepoint s');
  expect(phone.sent.at(-1)).toBe('ROLLBACK to savepoint s (no answer)'); // in small letters it would end all
});
