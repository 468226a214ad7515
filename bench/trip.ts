import { gzipSync } from 'node:zlib';
import { io } from 'socket.io-client';
import { pageScript } from '../scripts/build/page-scripts.mjs';
import type { UiCommand } from '../src/shared/wire/ui-command.ts';
import type { UiEvent } from '../src/shared/wire/ui-event.ts';
import { withHost } from './host.ts';
import type { Figure } from './server-core.ts';

/** The way of a tap through the built host and back, and the size of what a page loads for it. */

const trips = 500;

export const measureTrip = (): Promise<Figure[]> =>
  withHost({ EVENTS_PER_SECOND: '100000' }, async (address) => [
    {
      what: 'an event and its answer through the host, median',
      measured: await medianTrip(address),
      limit: 5,
      unit: 'ms',
    },
    {
      what: 'client runtime and socket client, zipped',
      measured: await runtimeSize(),
      limit: 60,
      unit: 'KB',
    },
  ]);

/** In kilobytes, without what else the client's script brings: the date library and the generic widgets. */
async function runtimeSize(): Promise<number> {
  const { packed: given } = await pageScript(['npm/moment'], {});
  const runtime = ['client/runtime/start', 'client/runtime/utils'];
  const { text } = await pageScript(runtime, { given, minify: true });
  return gzipSync(text, { level: 9 }).length / 1024;
}

async function medianTrip(address: string): Promise<number> {
  const entry = await fetch(address, { redirect: 'manual' });
  const ids = Object.fromEntries(
    entry.headers.getSetCookie().map((cookie) => cookie.split(';')[0]!.split('=')),
  );
  const socket = io(new URL(address).origin, { transports: ['websocket'] });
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
