import { afterAll, beforeEach, expect, test } from 'vitest';
import { databaseSession } from '../../../../test/database/session.ts';
import { outcome } from '../../../../test/setup/waiting.ts';
import type { ConnectorRequest } from '../../../shared/wire/parent-message.ts';
import { host, setHost } from '../../core/host.ts';
import { handleCloudConnectorMsg } from '../../core/process/start.ts';
import { Database } from '../database.ts';
import './register.ts';

const before = host;
let sent: ConnectorRequest[];
/** What the connector answers to a command; nothing when it stays silent. */
let answer: (data: Record<string, unknown>) => object | undefined;

beforeEach(() => {
  sent = [];
  answer = () => ({});
  setHost({
    ...before,
    send(message) {
      if (message.type !== 'ccm') return;
      const { cnt } = message;
      sent.push(cnt);
      const data = answer(cnt.data);
      const cbid = cnt.data['cbid'] as string;
      if (data) queueMicrotask(() => handleCloudConnectorMsg({ cnt: { type: 'response', cbid, data } }));
    },
  });
});
afterAll(() => setHost(before));

function open(
  connector: string,
  app: ConstructorParameters<typeof Database>[0] = databaseSession(),
): Database {
  const db = new Database(app);
  db.schema = { name: 'DBRemote' };
  db.setRemoteConnector(connector, 'key');
  return db;
}
const commands = (): unknown[] => sent.map(({ data }) => data['cmd']);
const disconnect = (name: string): void =>
  handleCloudConnectorMsg({ cnt: { type: 'disconnect', data: { name } } });

test('a statement says where it belongs, and its bytes travel as texts', async () => {
  answer = ({ cmd }) =>
    cmd === 'execute'
      ? {
          result: {
            cols: ['a', 'b'],
            rows: [
              [1, { type: 'buffer', data: 'AQID' }],
              [2, { type: 'buffer', data: '' }],
            ],
          },
        }
      : {};
  const bytes = new Uint8Array([1, 2, 3]);
  const sql = 'insert into T (x) values (?) returning ID into :counter';
  const { rows } = await outcome(open('sales/crm', null).executeSQL(sql, true, [bytes, null, 'x']));
  expect(rows).toEqual([
    { a: 1, b: bytes },
    { a: 2, b: { type: 'buffer', data: '' } },
  ]);
  const { cbid, cid, ...data } = sent[1]!.data;
  expect([cbid, cid]).toEqual([expect.stringMatching(/^.{24}$/), sent[0]!.data['cid']]);
  expect({ ...sent[1], data }).toEqual({
    conn: 'sales',
    type: 'remoteCmd',
    key: 'key',
    data: {
      cmd: 'execute',
      dm: 'crm',
      dmid: 'DBRemote',
      sql,
      pars: [{ type: 'buffer', data: 'AQID' }, null, 'x'],
      ct: true,
    },
  });
});

test('an error wins over a result, and a connection that cannot be opened is closed', async () => {
  answer = ({ cmd }) => (cmd === 'open' ? { result: 1, error: 'no such database' } : {});
  const db = open('sales');
  await expect(outcome(db.executeSQL('select 1', true))).rejects.toThrow('no such database');
  expect([commands(), db.connection]).toEqual([['open', 'close'], undefined]);
  answer = () => ({ result: 'pong' });
  expect(await outcome(db.ping())).toBe('pong');
});

test('a connector that goes away fails who waits for it, and the next statement opens anew', async () => {
  const [db, other] = [open('sales/crm'), open('sales2/crm')];
  for (const each of [db, other]) {
    await outcome(each.beginTransaction());
    await outcome(each.executeSQL('update T set x = 1', false, []));
  }
  answer = () => undefined;
  const waiting = outcome(db.executeSQL('select 1', true));
  let isAnswered = false;
  void outcome(other.executeSQL('select 1', true)).then(() => (isAnswered = true));
  await Promise.resolve();
  disconnect('sales');
  await expect(waiting).rejects.toThrow('Remote connector disconnected');
  answer = () => ({});
  await expect(outcome(db.commitTransaction())).rejects.toThrow('rolled back');
  sent = [];
  await outcome(db.executeSQL('select 1', true));
  expect(commands()).toEqual(['open', 'execute']);
  expect([isAnswered, other.isInTransaction(), other.connection === undefined]).toEqual([false, true, false]);
});
