import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import http from 'node:http';
import os from 'node:os';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { run, type Waiting } from '../src/shared/coroutine.ts';
import { NodeDriver } from '../src/server/fs/node/node-driver.ts';
import type { Figure } from './server-core.ts';

/** What large files cost: the room that they take in memory, and the time beside plain streams. */

const megabyte = 1_048_576;
const size = 200 * megabyte;

const done = (work: Waiting<unknown>): Promise<unknown> =>
  new Promise((resolve, reject) =>
    run(work, (result, error) => (error ? reject(error as Error) : resolve(result))),
  );

/** The other side of the downloads, in a process of its own, so that its memory does not count. */
const serve = `
  const { createReadStream } = require('node:fs');
  const server = require('node:http').createServer(({ url }, response) => {
    const size = Number(url.slice(1));
    response.setHeader('content-length', size);
    createReadStream(process.argv[1], { end: size - 1 }).pipe(response);
  });
  server.listen(0, '127.0.0.1', () => console.log(server.address().port));
`;

type Job = () => Promise<unknown>;

/** How much the process grows while the job runs three times, in MB. */
async function roomOf(job: Job): Promise<number> {
  const before = process.memoryUsage().rss;
  let most = before;
  const watch = setInterval(() => (most = Math.max(most, process.memoryUsage().rss)), 5);
  for (let round = 0; round < 3; round++) await job();
  clearInterval(watch);
  return (most - before) / megabyte;
}

/** The time of a job in percent of another's. They take turns, so that both meet the same machine. */
async function timeBeside(ours: Job, plain: Job): Promise<number> {
  const best = [Infinity, Infinity];
  for (let round = 0; round < 5; round++) {
    for (const [i, job] of [ours, plain].entries()) {
      const start = performance.now();
      await job();
      best[i] = Math.min(best[i]!, performance.now() - start);
    }
  }
  return (100 * best[0]!) / best[1]!;
}

export async function measureFiles(): Promise<Figure[]> {
  const root = await mkdtemp(path.join(os.tmpdir(), 'bench-'));
  const at = (name: string): string => path.join(root, 'files', name);
  await mkdir(at(''));
  const big = createWriteStream(at('big'));
  const piece = Buffer.alloc(megabyte, 'x');
  await pipeline(Array(size / megabyte).fill(piece), big);

  const server = spawn(process.execPath, ['-e', serve, at('big')], { stdio: ['ignore', 'pipe', 'inherit'] });
  const [port] = (await once(server.stdout, 'data')) as [Buffer];
  const address = `http://127.0.0.1:${port.toString().trim()}/${size}`;

  const fs = new NodeDriver({ rootPath: root });
  const received = (): Promise<http.IncomingMessage> =>
    new Promise((resolve, reject) => http.get(address, { agent: false }, resolve).on('error', reject));
  try {
    const copy = (): Promise<unknown> => done(fs.file('big').copy('ours'));
    const download = (): Promise<unknown> => done(fs.url(address).download(fs.file('ours')));
    // A process that has downloaded before: Node lets some 30 MB of used buffers pile up, however small the files are.
    await done(fs.url(address.replace(/\d+$/, String(size / 10))).download(fs.file('ours')));
    const room = [await roomOf(copy), await roomOf(download)] as const;
    const time = [
      await timeBeside(copy, () => pipeline(createReadStream(at('big')), createWriteStream(at('plain')))),
      await timeBeside(download, async () => pipeline(await received(), createWriteStream(at('plain')))),
    ] as const;
    return [
      { what: 'copying 200 MB: memory above the start', measured: room[0], limit: 40, unit: 'MB' },
      { what: 'downloading 200 MB: memory above the start', measured: room[1], limit: 40, unit: 'MB' },
      { what: 'copying 200 MB: time beside plain streams', measured: time[0], limit: 100 / 0.7, unit: '%' },
      {
        what: 'downloading 200 MB: time beside plain streams',
        measured: time[1],
        limit: 100 / 0.7,
        unit: '%',
      },
    ];
  } finally {
    server.kill();
    await rm(root, { recursive: true });
  }
}
