import { beforeAll, expect, test, vi } from 'vitest';
import { FakeClient, startProcess, turns } from '../../../test/setup/session.ts';
import { outcome } from '../../../test/setup/waiting.ts';
import { cloud } from '../../server/device/cloud.ts';
import { installPlugins } from '../../server/device/plugin-proxies.ts';
import { Utils } from './utils.ts';

const client = new FakeClient();

beforeAll(async () => {
  startProcess();
  await client.start();
  installPlugins(client.session);
});

test.each([
  ['android', '000000000000'],
  ['ios', undefined],
])('a phone with %s registers and gives its token', async (operatingSystem, senderID) => {
  const { session } = client;
  Object.assign(session.device, { operatingSystem });
  const token = outcome(Utils.registraToken(session));
  const { cbId, cnt } = session.cmdCache.flatMap(({ cmds }) => cmds).find(({ id }) => id === 'register')!;
  expect((cnt as { senderID?: string }).senderID).toBe(senderID);
  await turns();
  await client.send({ obj: 'device-notification', id: 'registerCB', content: { cbId, result: 'x-1' } });
  expect(await token).toBe('x-1');
});

test('a push leaves a second after it was handed over', () => {
  const push = vi.spyOn(cloud, 'push').mockImplementation(() => {});
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  Utils.InviaNotifica(client.session, { body: 'Ciao' }, 'gcm-1');
  vi.advanceTimersByTime(999);
  expect(push).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(push.mock.lastCall?.slice(1, 3)).toEqual([{ body: 'Ciao' }, 'gcm-1']);
  vi.useRealTimers();
  push.mockRestore();
});
