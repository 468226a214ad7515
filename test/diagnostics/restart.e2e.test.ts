import { fork, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import type { FromApp, ToApp } from '../../src/shared/wire/parent-message.ts';

const root = mkdtempSync(path.join(os.tmpdir(), 'traced-'));
mkdirSync(path.join(root, 'files/private/log'), { recursive: true });
afterAll(() => rmSync(root, { recursive: true }));

/** The built app process, and what it tells its host. */
function start(): { child: ChildProcess; send: (message: ToApp) => void; heard: FromApp[] } {
  const child = fork('dist/example/app-process.mjs', { stdio: 'ignore' });
  const heard: FromApp[] = [];
  child.on('message', (message: FromApp) => heard.push(message));
  const send = (message: ToApp): void => void child.send(message);
  const params = { enableDttTrace: 'true' };
  const place = { appid: 'club', url: 'http://club', name: 'club', online: true, publicUrl: '', path: root };
  send({ type: 'initApp', sender: 'master', workerIdx: 0, params, ...place });
  return { child, send, heard };
}
const say = (id: string, name?: string): ToApp => ({
  type: 'appmsg',
  sid: 'traced',
  cid: 'c',
  content: [{ id, ...(name && { name, content: {} }) }],
});

test('what a killed process has traced can be read after the next start', async () => {
  const killed = start();
  killed.send(say('onStart', 'anna'));
  killed.send(say('forbidden'));
  const file = path.join(root, 'files/private/log/dtt_traced.json');
  await vi.waitFor(() => expect(readFileSync(file, 'utf8')).toMatch(/,$/));
  killed.child.kill('SIGKILL');
  await once(killed.child, 'exit');

  const { child, send, heard } = start();
  send(say('onStart', 'anna'));
  send({ type: 'chpar', cnt: { par: 'enableDtt', new: 'traced' } });
  const trace = await vi.waitFor(() => {
    const traces = heard.flatMap((message) => (message.type === 'dtt' ? [message.content] : []));
    return JSON.parse(traces.find((content) => typeof content === 'string')!) as { req: string }[];
  });
  expect(trace.map(({ req }) => req).join()).toContain('App: forbidden not allowed');
  child.disconnect();
  await once(child, 'exit');
});
