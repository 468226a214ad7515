import { mkdtemp, mkdir, rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { NodeDriver } from '../../src/server/fs/node/node-driver.ts';
import { cases, runCases } from './operations.ts';

let root: string;
let results: unknown[];

beforeAll(async () => {
  root = await mkdtemp(path.join(os.tmpdir(), 'files-'));
  await mkdir(path.join(root, 'files'));
  results = await runCases(new NodeDriver({ rootPath: root }));
});
afterAll(() => rm(root, { recursive: true }));

test.each(cases.map((one, i) => [one.name, one, i] as const))('disk: %s', (_, { gives, but }, i) => {
  expect(results[i]).toEqual(but && 'disk' in but ? but.disk : gives);
});
