import { mkdtemp, mkdir, rm, writeFile } from 'node:fs/promises';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { outcome } from '../../../../test/files/outcome.ts';
import { NodeDriver } from './node-driver.ts';

const size = 30_000_000;
let root: string;
let fs: NodeDriver;
/** Takes what it is sent slowly. */
const server = http.createServer((request, response) => {
  void (async () => {
    let received = 0;
    for await (const piece of request) {
      if ((received += (piece as Buffer).length) < 1_000_000) await setTimeout(60);
    }
    response.end(String(received));
  })().catch(() => {});
});
let address: string;

beforeAll(async () => {
  root = await mkdtemp(path.join(os.tmpdir(), 'files-'));
  await mkdir(path.join(root, 'files'));
  await writeFile(path.join(root, 'files/big'), Buffer.alloc(size));
  fs = new NodeDriver({ rootPath: root });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
});
afterAll(async () => {
  server.close();
  server.closeAllConnections();
  await rm(root, { recursive: true });
});

test('an upload tells how much has gone out, and stops when it is told to', async () => {
  const url = fs.url(address);
  const told: [number, number][] = [];
  url.onUploadProgress = (...progress) => told.push(progress);
  expect(await outcome(url.upload(fs.file('big')))).toMatchObject({ status: 200 });
  const sent = told.map(([bytes]) => bytes);
  expect(sent.length).toBeGreaterThan(0);
  expect(sent).toEqual([...new Set(sent)].sort((a, b) => a - b));
  expect(sent[0]).toBeLessThan(size);
  expect(new Set(told.map(([, total]) => total))).toEqual(new Set([size]));

  url.onUploadProgress = () => false;
  expect(await outcome(url.upload(fs.file('big')))).toEqual({ error: new Error('request aborted') });
}, 30_000);

test('files are sent and stored only where their paths allow it', async () => {
  const { storage } = fs;
  const outside = { kind: 'file', type: 'permanent', path: '../../x', handle: {} } as const;
  await expect(storage.httpRequest({ url: address }, 'UPLOAD', { _file: outside })).rejects.toThrow(
    'Invalid path',
  );
  await expect(storage.httpRequest({ url: address }, 'DOWNLOAD', { _file: outside })).rejects.toThrow(
    'invalid download path',
  );
});
