/*
 * Runs the file cases and then the request cases on a NodeDriver in a temporary folder, and
 * reports each as a test of its own. The work is done in beforeAll, the requests against a local
 * echo server; the tests merely compare stored results with the tables.
 */
import { mkdtemp, mkdir, rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { NodeDriver } from '../../src/server/fs/node/node-driver.ts';
import { startEchoServer } from './echo-server.ts';
import { cases, runCases } from './operations.ts';
import { requests, runRequests } from './requests.ts';

describe('a server', () => {
  let root: string;
  let files: unknown[];
  let answers: unknown[];

  beforeAll(async () => {
    root = await mkdtemp(path.join(os.tmpdir(), 'files-'));
    await mkdir(path.join(root, 'files/temp'), { recursive: true });
    const fs = new NodeDriver({ rootPath: root });
    files = await runCases(fs);
    const server = await startEchoServer();
    answers = await runRequests(fs, server.origin);
    await server.stop();
  });
  afterAll(() => rm(root, { recursive: true }));

  // The index ties a case to its result, so runCases must keep the order of the table.
  test.each(cases.map((one, i) => [one.name, one, i] as const))('%s', (_, { gives }, i) => {
    expect(files[i]).toEqual(gives);
  });
  test.each(requests.map((one, i) => [one.name, one, i] as const))('%s', (_, { gives }, i) => {
    expect(answers[i]).toEqual(gives);
  });
});
