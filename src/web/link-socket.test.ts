import http from 'node:http';
import { Server } from 'socket.io';
import { expect, onTestFinished, test } from 'vitest';
import { freePort } from '../../test/setup/ports.ts';
import { openLinkSocket } from './link-socket.ts';

test('a try after a failed one begins with what browsers do not hold back', async () => {
  const port = await freePort();
  const connect = () =>
    new Promise<string>((done) => {
      const socket = openLinkSocket(`http://127.0.0.1:${port}`, 5000, {
        opened: () => done('opened'),
        failed: () => done('failed'),
        closed() {},
        received() {},
      });
      onTestFinished(() => socket.close());
    });
  expect(await connect()).toBe('failed');

  const host = http.createServer();
  const begins: string[] = [];
  const server = new Server(host);
  server.on('connection', ({ conn }) => void begins.push(conn.transport.name));
  onTestFinished(() => server.close());
  await new Promise<void>((done) => host.listen(port, '127.0.0.1', done));
  expect([await connect(), await connect()]).toEqual(['opened', 'opened']);
  expect(begins).toEqual(['polling', 'websocket']);
});
