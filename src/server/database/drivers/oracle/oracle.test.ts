import { beforeEach, expect, test, vi } from 'vitest';
import { databaseSession } from '../../../../../test/database/session.ts';
import { describeWith } from '../../../../../test/setup/clients.ts';
import { outcome } from '../../../../../test/setup/waiting.ts';
import type { BindParameters, Client, Connection, Options, PoolOptions, Result } from 'oracledb';
import { Oracle } from './oracle.ts';
import './schema.ts';

/** In the place of the client a recording one: there is no Oracle to talk to, nor its protocol. */
const library = vi.hoisted(() => {
  const calls: [string, BindParameters?, boolean?][] = [];
  const answers = { next: undefined as (() => Result) | undefined };
  let options: Options = {};
  const connection = {
    async execute(sql: string, binds: BindParameters, given: Options) {
      options = given;
      calls.push([sql, binds, given.autoCommit]);
      return answers.next?.() ?? {};
    },
    commit: async () => void calls.push(['commit']),
    rollback: async () => void calls.push(['rollback']),
    close: async () => void calls.push(['close']),
  } as Connection;
  const names = [
    'BIND_OUT',
    'NUMBER',
    'STRING',
    'BUFFER',
    'DB_TYPE_DATE',
    'DB_TYPE_TIMESTAMP_LTZ',
    'DB_TYPE_CLOB',
  ];
  const client = {
    ...Object.fromEntries(names.map((name) => [name, name])),
    async createPool(pool: PoolOptions) {
      return {
        getConnection: () =>
          new Promise((resolve, reject) =>
            pool.sessionCallback(connection, '', (error) => (error ? reject(error) : resolve(connection))),
          ),
      };
    },
  } as unknown as Client;
  return { calls, answers, client, lastOptions: () => options };
});
vi.mock('oracledb', () => ({ default: library.client }));

describeWith('oracledb')('Oracle', () => {
  let db: Oracle;
  beforeEach(async () => {
    library.answers.next = undefined;
    db = new Oracle(databaseSession());
    db.schema = { name: 'DBTest' };
    db.setOptions({ user: 'club' });
    await outcome(db.executeSQL('select 1 from dual', true));
    library.calls.length = 0;
  });
  const sent = () => library.calls.filter(([sql]) => !sql.startsWith('alter session') && sql !== 'close');

  test('an insert gets its key from a sequence, and gives it back', async () => {
    library.answers.next = () => ({ rowsAffected: 1, outBinds: { counter: [7] } });
    const Nome = { field: 'Nome', value: 'È', asPar: true, dt: 'vc' } as const;
    await outcome(db.execute({ qry: { type: 'i', table: 'Soci', counter: 'ID', select: [Nome] } }));
    expect([db.getLastRowsAffected(), db.getLastInsertId()]).toEqual([1, 7]);
    expect(sent()).toEqual([
      [
        'insert into Soci (\n  Nome,\n  ID\n) values (\n  :P1,\n  Soci_ID.nextval\n) returning ID into :counter',
        { P1: 'È', counter: { dir: 'BIND_OUT', type: 'NUMBER' } },
        true,
      ],
    ]);
  });

  test('an emptied text is found again, since it is none', async () => {
    const text = (value: string) => ({ value, asPar: true, dt: 'vc' }) as const;
    const where = [{ expr: '=', p: [{ expr: 'Nome', from: '' }, text('')] }];
    const select = [{ field: 'Nome', ...text('Ada') }];
    await outcome(db.execute({ qry: { type: 'u', table: 'Soci', select, where } }));
    expect(sent()[0]![0]).toBe('update Soci set\n  Nome = :P1\nwhere\n  Nome is null');
  });

  test('only outside a transaction each statement is kept at once', async () => {
    const change = () => outcome(db.executeSQL('delete from Soci', false, []));
    await outcome(db.beginTransaction());
    await change();
    await outcome(db.rollbackTransaction());
    await change();
    expect(sent()).toEqual([['delete from Soci', {}, false], ['rollback'], ['delete from Soci', {}, true]]);
  });

  test('dates go and come in UTC, in the form that the connection was told', async () => {
    const date = new Date('2024-03-31T02:30:00Z'); // a time that clocks in Italy skip
    const text = '2024-03-31 02:30:00';
    expect([db.forSql(date, 'dt'), db.forSql(new Date(0), 'ti'), db.forSql(date, 'da')]).toEqual([
      text,
      '1970-01-01 09:00:00',
      '2024-03-31',
    ]);
    await outcome(db.executeSQL('select Data from Soci', true));
    expect(library.calls[0]).toEqual([
      "alter session set nls_date_format = 'YYYY-MM-DD HH24:MI:SS'",
      {},
      undefined,
    ]);
    const { type, converter } = library.lastOptions().fetchTypeHandler!({
      name: 'DATA',
      dbType: 'DB_TYPE_DATE',
    })!;
    expect([type, converter!(date)]).toEqual(['DB_TYPE_TIMESTAMP_LTZ', text]);
    const result = { rows: [{ DATA: text, ORA: '1970-01-01 09:00:00', GIORNO: '2024-04-01 00:00:00' }] };
    const columns = {
      Data: { datatype: 'dt' },
      Ora: { datatype: 'ti' },
      Giorno: { datatype: 'da' },
    } as const;
    expect(db.getRow(result, 0, { columns })).toEqual({
      Data: date,
      Ora: new Date(0),
      Giorno: new Date('2024-03-31T15:00:00Z'),
    });
  });

  test('the schema is kept beside the text, since literals end at 4,000 characters', async () => {
    db.schema = { name: 'DBTest', tables: [{ name: 'T', fields: [{ name: 'X', datatype: 'vc' }] }] };
    await outcome(db.updateSchema());
    expect(sent().slice(-3)).toEqual([
      ['delete from z_schema', {}, false],
      ['insert into z_schema values (:P1)', { P1: JSON.stringify(db.schema) }, false],
      ['commit'],
    ]);
  });
});
