import { expect, test, vi } from 'vitest';
import { databaseSession } from '../../../test/database/session.ts';
import { turns } from '../../../test/setup/session.ts';
import { outcome } from '../../../test/setup/waiting.ts';
import { publish } from '../core/namespace.ts';
import { Database } from './database.ts';
import type { SqlClient } from './model/dialect.ts';

class DBLogged extends Database {
  override async _openConnection(): Promise<SqlClient> {
    const nothing = async (): Promise<void> => {};
    const run: SqlClient['run'] = async (sql) => {
      if (sql === 'bad') throw new Error('no such thing');
      return { rows: [{}, {}] };
    };
    return { run, begin: nothing, commit: nothing, rollback: nothing, release: nothing, destroy: nothing };
  }
}
publish('DBLogged', DBLogged);

test('the query log has a line for each start and each end', async () => {
  let text = '';
  let opened: (() => void) | undefined;
  const paths: unknown[] = [];
  const file = {
    append: (done: () => void) => (opened = done),
    write: (line: string, _: unknown, __: unknown, ___: unknown, done: () => void) => {
      text += line;
      done();
    },
    close: vi.fn((done: () => void) => done()),
  };
  const fs = { file: (...path: unknown[]) => (paths.push(path), file) };
  const db = new DBLogged(databaseSession({ fs }));
  db.schema = { name: 'DBLogged', type: 'DBLogged' };

  await outcome(db.executeSQL('unlogged', true));
  DBLogged.logEnabled = true;
  await outcome(db.executeSQL('select 1', true));
  expect(text).toBe('');
  opened!();
  await outcome(db.executeSQL('bad', false)).catch(() => {});

  expect(paths).toEqual([['DBLogged.log', 'temp']]);
  await turns();
  const records = text
    .trimEnd()
    .split('\n')
    .map((line) => JSON.parse(line) as Record<string, unknown>);
  expect(Object.keys(records[0]!)).toEqual(['ts', 'dbId', 'msgId', 'pending', 'command', 'tr']);
  const pairs = [0, 1, 2, 3, 4, 5].map((msgId) => {
    const [start, end, ...more] = records.filter((record) => record['msgId'] === msgId);
    expect(more).toEqual([]);
    return [start!['command'], end!['ERROR'] ?? end!['result'], end!['rows']];
  });
  expect(pairs).toEqual([
    ['Execute SQL: select 1', 'OK', 2],
    ['Open connection', 'OK', undefined],
    ['Release connection', 'OK', undefined],
    ['Execute SQL: bad', 'no such thing', undefined],
    ['Open connection', 'OK', undefined],
    ['Release connection', 'OK', undefined],
  ]);

  DBLogged.logEnabled = false;
  db.closeLogFile();
  expect(file.close).toHaveBeenCalled();
});
