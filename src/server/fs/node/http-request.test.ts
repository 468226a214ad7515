import { mkdtemp, mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { gzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { outcome } from '../../../../test/files/outcome.ts';
import type { HttpResponse } from '../../../shared/files/contract.ts';
import { NodeDriver } from './node-driver.ts';

const size = 30_000_000;
let root: string;
let fs: NodeDriver;
/** Takes what it is sent slowly. */
const server = http.createServer((request, response) => {
  void (async () => {
    if (request.url === '/half') {
      const packed = gzipSync(Array.from({ length: 1000 }, (_, i) => i).join());
      return response.writeHead(200, { 'content-encoding': 'gzip' }).end(packed.subarray(0, 500));
    }
    if (request.method === 'GET') return response.end(Buffer.alloc(Number(request.url!.slice(1))));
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
  url.onUploadProgress = () => {
    throw new Error('the hook fails');
  };
  expect(await outcome(url.upload(fs.file('big')))).toEqual({ error: new Error('the hook fails') });
});

test('half a packed answer leaves the old file', async () => {
  await writeFile(path.join(root, 'files/old'), 'old');
  const response = (await outcome(fs.url(`${address}half`).download(fs.file('old')))) as HttpResponse;
  expect([response.status, response.error?.message]).toEqual([undefined, 'unexpected end of file']);
  expect(await readFile(path.join(root, 'files/old'), 'utf8')).toBe('old');
});

test('the answer of a download has what was stored, if that is small', async () => {
  for (const [length, isThere] of [
    [5, true],
    [2_000_000, false],
  ] as const) {
    const file = fs.file('down');
    const response = (await outcome(fs.url(`${address}${length}`).download(file))) as HttpResponse;
    await writeFile(path.join(root, 'files/down'), 'changed later');
    expect((response.body as Uint8Array | undefined)?.length).toBe(isThere ? length : undefined);
  }
});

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
