import fs from 'node:fs';
import net from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { io } from 'socket.io-client';
import { afterAll, describe, expect, test, vi } from 'vitest';
import { ownServer } from '../../src/host/database/database.ts';
import { startHost } from '../../src/host/host.ts';
import { readSettings } from '../../src/host/settings.ts';
import { fakeApp, Page, start, useHost, visit } from './fixture.ts';

const host = useHost({ EVENTS_PER_SECOND: '50', MESSAGE_MB: '1' }, { sweep: 20 });

async function started() {
  const ids = await visit(`${host.origin}/club/`);
  const page = new Page(host.origin, ids);
  page.say(start);
  return { ids, page, info: await page.next('started') };
}

const closed = (page: Page) => new Promise((resolve) => page.socket.on('disconnect', resolve));

test('a killed app process starts again, and browsers start afresh', async () => {
  const { ids, page } = await started();
  const waiting = fetch(`${host.origin}/club/?mode=rest&sid=${ids.sid}&silent=1`);
  await page.next('asked');
  page.say({ id: 'crash' });
  expect(await page.redirected()).toBe('/club/');
  expect((await waiting).status).toBe(502);
  const again = await started();
  again.page.say({ id: 'echo', content: 1 });
  expect(await again.page.next('echo')).toBe(1);
  page.close();
  again.page.close();
});

test('an update ends the sessions and starts the new build', async () => {
  const { page } = await started();
  const updated = host.host.update();
  expect(await page.redirected()).toBe('/club/');
  // Whoever comes meanwhile waits.
  const { page: next } = await started();
  await updated;
  page.close();
  next.close();
});

test('updates that are asked for at once leave one process', async () => {
  const children = () => process.getActiveResourcesInfo().filter((kind) => kind === 'ProcessWrap').length;
  const before = children();
  await Promise.all([host.host.update(), host.host.update(), host.host.update()]);
  expect(children()).toBe(before);
  const { page } = await started();
  page.close();
});

test('a session without a client ends after its time', async () => {
  const { ids, page } = await started();
  const timeout = { type: 'sespar', sid: ids.sid, cnt: { sessionTimeout: 50 } };
  page.say({ id: 'send', content: timeout }, { id: 'echo' });
  await page.next('echo');
  await new Promise((resolve) => setTimeout(resolve, 150));
  page.say({ id: 'echo', content: 'still here' });
  expect(await page.next('echo')).toBe('still here');
  page.close();
  const isGone = async () => (await fetch(`${host.origin}/club/?mode=rest&sid=${ids.sid}`)).status === 410;
  await vi.waitUntil(isGone);
  const late = new Page(host.origin, ids);
  expect(await late.redirected()).toBe('/club/');
  late.close();
});

describe('a page that sends', () => {
  test.each([
    ['too much at once', { events: [{ id: 'onClick', content: 'x'.repeat(1024 * 1024 + 1) }] }],
    ['too many events', { events: Array.from({ length: 300 }, () => ({ id: 'onClick' })) }],
    ['no events', { events: 'onClick' }],
    ['nothing', null],
  ])('%s loses its connection, the others stay', async (_what, message) => {
    const [{ page }, { page: other }] = [await started(), await started()];
    const lost = closed(page);
    page.socket.emit('appmsg', message);
    await lost;
    other.say({ id: 'echo', content: 1 });
    expect(await other.next('echo')).toBe(1);
    other.close();
  });

  test('text that is no message loses its connection', async () => {
    const { hostname, port } = new URL(host.origin);
    const { sid } = JSON.parse(
      (await (await fetch(`${host.origin}/socket.io/?EIO=4&transport=polling`)).text()).slice(1),
    );
    const answer = await fetch(`http://${hostname}:${port}/socket.io/?EIO=4&transport=polling&sid=${sid}`, {
      method: 'POST',
      body: '42{{{',
    });
    expect(answer.status).toBe(200);
    const next = await fetch(`${host.origin}/socket.io/?EIO=4&transport=polling&sid=${sid}`);
    expect(next.ok ? await next.text() : '1').toContain('1');
  });
});

test('a foreign page gets no socket', async () => {
  const socket = io(host.origin, {
    reconnection: false,
    transports: ['websocket'],
    extraHeaders: { Origin: 'https://elsewhere.example' },
  });
  const error = await new Promise<Error>((resolve) => socket.on('connect_error', resolve));
  expect(error).toBeInstanceOf(Error);
  socket.close();
});

describe('the start fails with one line', () => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'host-'));
  afterAll(() => fs.rmSync(folder, { recursive: true, force: true }));
  const database = {
    username: 'club',
    address: '',
    create: async () => {},
    stop: async () => {},
  };
  const begin = (environment: Record<string, string>) =>
    startHost(readSettings({ DATA_DIR: folder, PORT: '0', ...environment }, folder), {
      script: fakeApp,
      www: folder,
      database,
    });

  test('when the port is in use', async () => {
    const PORT = new URL(host.origin).port;
    await expect(begin({ PORT })).rejects.toThrow(
      `Port ${PORT} is in use by another program; set PORT to a free one.`,
    );
  });

  test('when the data folder is none', async () => {
    fs.writeFileSync(path.join(folder, 'file'), '');
    await expect(begin({ DATA_DIR: path.join(folder, 'file') })).rejects.toThrow(
      /^The data folder .* can't be written: /,
    );
  });

  test('when the database does not answer', async () => {
    const server = net.createServer().listen(0, '127.0.0.1');
    await new Promise((resolve) => server.once('listening', resolve));
    const { port } = server.address() as net.AddressInfo;
    await new Promise((resolve) => server.close(resolve));
    const message = `The database at 127.0.0.1:${port} does not answer: connect ECONNREFUSED 127.0.0.1:${port}`;
    await expect(ownServer(`postgresql://me:secret@127.0.0.1:${port}`)).rejects.toThrow(message);
  });

  test('when the app can not be installed', async () => {
    process.env['FAKE_INSTALL_ERROR'] = "Can't create/update db Club";
    await expect(begin({})).rejects.toThrow("The app can't be installed: Can't create/update db Club");
    delete process.env['FAKE_INSTALL_ERROR'];
  });
});
