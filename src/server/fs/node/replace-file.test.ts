import { mkdtemp, mkdir, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { outcome } from '../../../../test/files/outcome.ts';
import { unfinishedName } from '../../../shared/files/unfinished.ts';
import { NodeDriver } from './node-driver.ts';
import { removeForsaken } from './replace-file.ts';

/** A disk that gets full in the middle of every copy. */
vi.mock('node:fs/promises', async (load) => ({
  ...(await load<object>()),
  async copyFile(_: string, target: string) {
    await writeFile(target, 'ha');
    throw new Error('no space left on device');
  },
}));

let root: string;
const at = (name: string): string => path.join(root, 'files', name);
beforeAll(async () => {
  root = await mkdtemp(path.join(os.tmpdir(), 'files-'));
  await mkdir(at('from/below'), { recursive: true });
  await mkdir(at('to/below'), { recursive: true });
});
afterAll(() => rm(root, { recursive: true }));

test('a copied folder leaves the old file when the disk is full', async () => {
  await writeFile(at('from/below/a'), 'half');
  await writeFile(at('to/below/a'), 'old');
  const fs = new NodeDriver({ rootPath: root });
  expect(await outcome(fs.directory('from').copy('to'))).toEqual(new Error('no space left on device'));
  expect([await readdir(at('to/below')), await readFile(at('to/below/a'), 'utf8')]).toEqual([['a'], 'old']);
});

test('unfinished files are in no list, and old ones go at the next start', async () => {
  const [old, young] = [unfinishedName(), unfinishedName()];
  for (const name of [old, young, '.other']) await writeFile(at(`from/${name}`), '');
  await utimes(at(`from/${old}`), 0, 0);
  await utimes(at('from/.other'), 0, 0);
  const list = new NodeDriver({ rootPath: root }).directory('from').list();
  expect((await outcome(list)) as { path: string }[]).toMatchObject([
    { path: 'from/.other' },
    { path: 'from/below' },
  ]);
  await removeForsaken(at(''));
  expect((await readdir(at('from'))).sort()).toEqual([young, '.other', 'below'].sort());
});
