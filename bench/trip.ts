import { spawn } from 'node:child_process';
import { chmod, mkdtemp, rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { gzipSync } from 'node:zlib';
import { io } from 'socket.io-client';
import { pageScript } from '../scripts/build/page-scripts.mjs';
import type { UiCommand } from '../src/shared/wire/ui-command.ts';
import type { UiEvent } from '../src/shared/wire/ui-event.ts';
import type { Figure } from './server-core.ts';

/** The way of a tap through the built host and back, and the size of what a page loads for it. */

const dist = path.dirname(fileURLToPath(import.meta.url));
const port = 18099;
const trips = 500;

export async function measureTrip(): Promise<Figure[]> {
  const data = await mkdtemp(path.join(os.tmpdir(), 'trip-'));
  await chmod(data, 0o755); // the database runs as a user of its own
  const host = spawn(process.execPath, [path.join(dist, 'host.mjs')], {
    env: { ...process.env, PORT: String(port), DATA_DIR: data, EVENTS_PER_SECOND: '100000' },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  try {
    await new Promise<void>((ready) => {
      host.stdout.on('data', (text: Buffer) => String(text).includes('ready') && ready());
    });
    return [
      {
        what: 'an event and its answer through the host, median',
        measured: await medianTrip(),
        limit: 5,
        unit: 'ms',
      },
      {
        what: 'client runtime and socket client, zipped',
        measured: await runtimeSize(),
        limit: 60,
        unit: 'KB',
      },
    ];
  } finally {
    host.kill('SIGINT');
    await new Promise((ended) => host.on('exit', ended));
    await rm(data, { recursive: true, force: true });
  }
}

/** In kilobytes, without what else the client's script brings: the date library and the generic widgets. */
async function runtimeSize(): Promise<number> {
  const { packed: given } = await pageScript(['npm/moment', 'npm/moment-timezone'], {});
  const runtime = ['client/runtime/start', 'client/runtime/utils'];
  const { text } = await pageScript(runtime, { given, minify: true });
  return gzipSync(text, { level: 9 }).length / 1024;
}

async function medianTrip(): Promise<number> {
  const address = `http://localhost:${port}`;
  const entry = await fetch(`${address}/club/`, { redirect: 'manual' });
  const ids = Object.fromEntries(
    entry.headers.getSetCookie().map((cookie) => cookie.split(';')[0]!.split('=')),
  );
  const socket = io(address, { transports: ['websocket'] });
  let arrived: (commands: UiCommand[]) => void = () => {};
  socket.on('appmsg', ({ content }: { content: UiCommand[] }) => arrived(content));
  const ask = (events: UiEvent[], until: string): Promise<void> =>
    new Promise((done) => {
      arrived = (commands) => commands.some(({ id }) => id === until) && done();
      socket.emit('appmsg', { sid: ids['sid'], events });
    });
  socket.emit('asid', { ...ids, appname: 'club' });
  await ask([{ id: 'onStart', content: {} }, { id: 'defineStyle' }], 'ov');
  const taken: number[] = [];
  for (let i = 0; i < trips; i++) {
    const start = performance.now();
    await ask([{ id: 'isFeedbackEnabled' }], 'isFeedbackEnabledResponse');
    taken.push(performance.now() - start);
  }
  socket.close();
  return taken.sort((a, b) => a - b)[trips >> 1]!;
}
