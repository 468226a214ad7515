import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { startDirectory } from '../test/setup/directory.ts';
import { freePort } from '../test/setup/ports.ts';
import { findProgram, startServer } from '../test/setup/programs.ts';
import { outcome } from '../test/setup/waiting.ts';
import { setHost } from '../src/server/core/host.ts';
import { state } from '../src/server/core/process/state.ts';
import { Session } from '../src/server/core/session/session.ts';
import { View } from '../src/server/core/ui/view.ts';
import { Papaparse } from '../src/server/csv.ts';
import { NodeDriver } from '../src/server/fs/node/node-driver.ts';
import { ActiveDirectory } from '../src/server/services/directory/directory.ts';
import { GM } from '../src/server/services/images/image.ts';
import { Pubsub } from '../src/server/services/pubsub.ts';
import '../src/server/services/register.ts';
import type { Figure } from './server-core.ts';

/** What work with outside services costs the app process. A subject whose program is missing is left out. */

const rounds = 5;

async function best(job: () => Promise<unknown>): Promise<number> {
  let least = Infinity;
  for (let round = 0; round < rounds; round++) {
    const start = performance.now();
    await job();
    least = Math.min(least, performance.now() - start);
  }
  return least;
}

async function pictures(session: Session, root: string): Promise<Figure> {
  execFileSync('gm', ['convert', '-size', '4000x3000', 'plasma:fractal', path.join(root, 'files/photo.jpg')]);
  const measured = await best(() => {
    const photo = new GM(session, 'photo.jpg');
    photo.resize(400, 400);
    return outcome(photo.save('small.jpg'));
  });
  return { what: 'a photo of 12 megapixels to 400 pixels', measured, limit: 600, unit: 'ms' };
}

async function messages(session: Session): Promise<Figure> {
  const port = await freePort();
  const stop = await startServer('redis-server', ['--port', `${port}`, '--save', ''], port);
  const view = new View(session);
  const [from, to] = [1, 2].map(() => new Pubsub(view, { topic: 'bench', port })) as [Pubsub, Pubsub];
  await Promise.all([from, to].map((one) => new Promise((done) => one.connect(done))));
  const measured = await best(
    () =>
      new Promise<void>((done) => {
        let left = 2000;
        to.onMessage = () => {
          if (!--left) done();
        };
        for (let i = 0; i < 2000; i++) from.sendMessage({ i });
      }),
  );
  for (const one of [from, to]) one.close();
  await stop();
  return { what: '2,000 messages from one element to another', measured, limit: 300, unit: 'ms' };
}

async function users(session: Session): Promise<Figure> {
  const server = await startDirectory();
  const directory = new ActiveDirectory(session, server);
  const measured = await best(() => outcome(directory.findUser('anna')));
  await server.stop();
  return { what: 'finding a user in a directory', measured, limit: 10, unit: 'ms' };
}

async function tables(session: Session, root: string): Promise<Figure[]> {
  const rows = Array.from({ length: 300_000 }, (_, i) => `${i},Anna,Rossi,anna${i}@club.test,${i % 90}`);
  await writeFile(path.join(root, 'files/rows.csv'), rows.join('\n'));
  const csv = new Papaparse(session);
  let longest = 0;
  let last = performance.now();
  const watch = setInterval(() => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  }, 1);
  const start = performance.now();
  await outcome(csv.parseFile(new NodeDriver({ rootPath: root }).file('rows.csv')));
  const measured = performance.now() - start;
  clearInterval(watch);
  return [
    { what: 'reading 300,000 rows of CSV', measured, limit: 3500, unit: 'ms' },
    { what: 'the longest that others wait meanwhile', measured: longest, limit: 200, unit: 'ms' },
  ];
}

export async function measureServices(): Promise<Figure[]> {
  setHost({ mode: 'process', send() {}, exit() {}, install() {} });
  const root = await mkdtemp(path.join(os.tmpdir(), 'bench-'));
  await mkdir(path.join(root, 'files'));
  state.fs = new NodeDriver({ rootPath: root }) as never;
  const session = new Session('bench');
  const figures = await tables(session, root);
  if (findProgram('gm')) figures.push(await pictures(session, root));
  if (findProgram('redis-server')) figures.push(await messages(session));
  if (findProgram('slapd')) figures.push(await users(session));
  await rm(root, { recursive: true });
  return figures;
}
