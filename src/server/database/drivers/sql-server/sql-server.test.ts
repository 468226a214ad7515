import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { databaseSession } from '../../../../../test/database/session.ts';
import { standIn, type Answer, type StandIn } from '../../../../../test/database/sql-server.ts';
import { describeWith } from '../../../../../test/setup/clients.ts';
import { outcome } from '../../../../../test/setup/waiting.ts';
import { endPools } from './client.ts';
import './schema.ts';
import { SQLServer } from './sql-server.ts';

describeWith('mssql')("SQL Server's own client", () => {
  let server: StandIn;
  let answer: (sql: string) => Answer[];
  let db: SQLServer;

  beforeAll(async () => {
    server = await standIn((sql) => answer(sql));
  });
  beforeEach(() => {
    server.received.length = 0;
    answer = () => [1, [{ RowsAffected: 1 }], [{ Counter: 7 }]];
    db = new SQLServer(databaseSession());
    db.schema = { name: 'DBTest', tables: [] };
    db.setOptions({ server: '127.0.0.1', port: server.port, user: 'u', password: 'p', encrypt: false });
  });
  afterAll(async () => {
    await endPools();
    server.close();
  });

  test('a write asks for what it has changed, and for the new key; a read gives its rows', async () => {
    const select = [
      { field: 'Nome', value: 'update però', asPar: true, dt: 'vc' },
      { field: 'Foto', value: null, asPar: true, dt: 'bl' },
      { field: 'Foto2', value: new Uint8Array([1]), asPar: true, dt: 'bl' },
    ] as const;
    expect(await outcome(db.execute({ qry: { type: 'i', table: 'Soci', select: [...select] } }))).toBe(1);
    expect(db.getLastInsertId()).toBe(7);
    await outcome(db.executeSQL('delete from Soci', false, []));
    answer = () => [
      [
        { Nome: 'È', N: 3 },
        { Nome: '', N: -1 },
      ],
    ];
    expect((await outcome(db.executeSQL('select 1', true))).rows).toEqual([
      { Nome: 'È', N: 3 },
      { Nome: '', N: -1 },
    ]);
    expect(server.received).toEqual([
      'insert into Soci (\n  Nome,\n  Foto,\n  Foto2\n) values (\n  @P1,\n  null,\n  @P2\n)' +
        '; select @@rowcount as RowsAffected; select scope_identity() as Counter',
      'delete from Soci; select @@rowcount as RowsAffected',
      'select 1',
    ]);
  });

  test('statements of a transaction run one after the other, and its end is told', async () => {
    await outcome(db.beginTransaction());
    await Promise.all(
      ['update A set x = 1', 'update B set x = 1'].map((sql) => outcome(db.executeSQL(sql, false, []))),
    );
    await outcome(db.commitTransaction());
    await outcome(db.beginTransaction());
    await outcome(db.rollbackTransaction());
    expect(server.received.map((sql) => sql.split(';')[0])).toEqual([
      'BEGIN',
      'update A set x = 1',
      'update B set x = 1',
      'COMMIT',
      'BEGIN',
      'ROLLBACK',
    ]);
  });

  test('nothing more runs in a transaction that the server has ended', async () => {
    await outcome(db.beginTransaction());
    answer = () => [{ error: [1205, 'deadlock victim'], endsTransaction: true }];
    const run = (sql: string) => outcome(db.executeSQL(sql, false, []));
    const [first, second] = await Promise.allSettled([run('update A set x = 1'), run('update B set x = 1')]);
    expect([first, second.status]).toMatchObject([{ reason: { message: 'deadlock victim' } }, 'rejected']);
    await expect(outcome(db.commitTransaction())).rejects.toThrow('aborted');
    expect(server.received.map((sql) => sql.split(';')[0])).toEqual(['BEGIN', 'update A set x = 1']);
    answer = () => [1];
    await run('update C set x = 1');
  });

  test('the database is made where it is missing', async () => {
    answer = () => [{ error: [1801, 'exists'] }];
    await outcome(db.createDb());
    expect(server.received).toEqual([
      expect.stringContaining('CREATE DATABASE [DBTest] COLLATE Latin1_General_CS_AI;'),
    ]);
    answer = () => [{ error: [262, 'permission denied'] }];
    await expect(outcome(db.createDb())).rejects.toThrow('permission denied');
  });
});
