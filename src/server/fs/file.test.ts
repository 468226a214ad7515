import { createCipheriv, createDecipheriv } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdtemp, mkdir, readdir, rm, symlink, writeFile, readFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { Readable, type Writable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { ZipFile } from 'yazl';
import { outcome } from '../../../test/files/outcome.ts';
import { settled, type Waiting } from '../../shared/coroutine.ts';
import { App } from '../core/namespace.ts';
import { NodeDriver } from './node/node-driver.ts';

let root: string;
let fs: NodeDriver;
beforeAll(async () => {
  root = await mkdtemp(path.join(os.tmpdir(), 'files-'));
  await mkdir(path.join(root, 'files/private'), { recursive: true });
  fs = new NodeDriver({ rootPath: root, publicUrl: 'https://club/app' });
});
afterAll(() => rm(root, { recursive: true }));

const content = (name: string): Promise<string> => readFile(path.join(root, 'files', name), 'utf8');

test('a file says as JSON what names it, and what others added, but not where it lies', () => {
  const file = Object.assign(fs.file('up/a.png', 'temp'), { originalName: 'io.png' });
  expect(JSON.parse(JSON.stringify({ file }))).toEqual({
    file: {
      type: 'temp',
      path: 'up/a.png',
      _publicUrl: 'https://club/app/files/temp/up/a.png',
      encoding: null,
      originalName: 'io.png',
    },
  });
  expect(JSON.parse(JSON.stringify(fs.directory('a/b/')))).toEqual({ type: 'permanent', path: 'a/b' });
});

test('a renamed file has the address of its new name', async () => {
  await mkdir(path.join(root, 'files/docs'));
  await writeFile(path.join(root, 'files/docs/a.txt'), '');
  const file = fs.file('docs/a.txt');
  await outcome(file.rename('b.txt'));
  expect([file.path, file.publicUrl]).toEqual(['docs/b.txt', 'https://club/app/files/docs/b.txt']);
});

test('callbacks get the new object also with an error, a list without a depth, and each driver operation its own form', async () => {
  const told = (start: (done: (...answer: unknown[]) => void) => void): Promise<unknown[]> =>
    new Promise((resolve) => start((...answer) => resolve(answer)));
  const none = fs.file('none');
  const [copy, error] = await told((done) => none.copy('copy', done));
  expect([(copy as { path: string }).path, error]).toEqual([
    'copy',
    new Error("Error: file to copy doesn't exist"),
  ]);
  expect(await told((done) => fs.directory('private').list(done))).toEqual([[]]);
  expect(await told((done) => fs.fileExists(none, done))).toEqual([false]);
  expect(await told((done) => fs.deleteFile(none, done))).toEqual([
    expect.objectContaining({ code: 'ENOENT' }),
  ]);
  expect(await told((done) => fs.fileLength(none, done))).toEqual([
    undefined,
    expect.objectContaining({ code: 'ENOENT' }),
  ]);
});

/** The process's cryptography as files use it. */
class Crypt {
  static *encrypt(
    _app: unknown,
    data: Uint8Array,
    key: string,
    { output }: { output?: string },
  ): Waiting<unknown> {
    const cipher = createCipheriv('aes-256-cbc', key.padEnd(32), Buffer.alloc(16));
    const result = Buffer.concat([cipher.update(data), cipher.final()]);
    return yield* settled(Promise.resolve(output === 'buffer' ? result : result.toString('base64')));
  }
  static *decrypt(
    _app: unknown,
    data: Uint8Array | string,
    key: string,
    { output }: { output?: string },
  ): Waiting<unknown> {
    const cipher = createDecipheriv('aes-256-cbc', key.padEnd(32), Buffer.alloc(16));
    const result = Buffer.concat([
      cipher.update(typeof data === 'string' ? Buffer.from(data, 'base64') : data),
      cipher.final(),
    ]);
    return yield* settled(Promise.resolve(output === 'buffer' ? result : result.toString()));
  }
}

test('a file is encrypted and decrypted in place; a wrong key leaves it as it is', async () => {
  const before = App['Crypt'];
  App['Crypt'] = Crypt;
  try {
    const picture = Buffer.from(Array.from({ length: 600_003 }, (_, i) => i % 251));
    for (const [bytes, output] of [
      [picture, undefined],
      [picture.subarray(0, 262_144), 'buffer'],
    ] as const) {
      await writeFile(path.join(root, 'files/secret'), bytes);
      const file = fs.file('secret');
      expect(await outcome(file.encrypt('key', output))).toBeUndefined();
      const hidden = await content('secret');
      expect(hidden).not.toContain(String(bytes.subarray(0, 99)));
      expect(await outcome(file.decrypt('wrong', output))).toBeInstanceOf(Error);
      expect(await content('secret')).toBe(hidden);
      expect(await outcome(file.decrypt('key', output))).toBeUndefined();
      expect(bytes.equals(await readFile(path.join(root, 'files/secret')))).toBe(true);
    }
    expect(await outcome(fs.file('secret').encrypt(''))).toEqual(new Error('Missing key'));
    expect((await readdir(path.join(root, 'files'))).filter((name) => name.length >= 36)).toEqual([]);
  } finally {
    App['Crypt'] = before;
  }
});

test('others may pipe into a created file', async () => {
  const file = fs.file('piped');
  await outcome(file.create());
  await pipeline(Readable.from(['a', 'b']), file.wstream as Writable);
  expect(await outcome(file.close())).toBeUndefined();
  expect(await content('piped')).toBe('ab');
});

test.skipIf(!existsSync('/dev/full'))('a full disk fails a close that had writes to wait for', async () => {
  await symlink('/dev/full', path.join(root, 'files/full'));
  const file = fs.file('full');
  await outcome(file.create());
  const answers = await Promise.all([outcome(file.write('x')), outcome(file.close())]);
  expect(answers).toMatchObject([{ code: 'ENOSPC' }, { code: 'ENOSPC' }]);
});

test('a tool that may write gets no path outside the folder of the type', async () => {
  const files = [fs.file('a'), fs.file('../resources/a', 'resource'), fs.file('../resources/a')];
  expect(await Promise.all(files.map((file) => outcome(file._getFullPath())))).toEqual([
    `${root}/files/a`,
    `${root}/resources/a`,
    undefined,
  ]);
});

test('a file put onto itself stays as it is, and a missing one is missing', async () => {
  await writeFile(path.join(root, 'files/self'), 'text');
  expect(await outcome(fs.file('self').put(fs.file('./self')))).toBeUndefined();
  expect(await content('self')).toBe('text');
  expect(await outcome(fs.file('none').put(fs.file('none')))).toMatchObject({ code: 'ENOENT' });
});

test('an archive with an entry that climbs out is refused before anything is written', async () => {
  const zip = new ZipFile();
  zip.addBuffer(Buffer.from('good'), 'good');
  zip.addBuffer(Buffer.from('evil'), 'aa/evil');
  zip.end();
  const bytes = Buffer.concat(await (zip.outputStream as Readable).toArray());
  await writeFile(
    path.join(root, 'files/evil.zip'),
    bytes.toString('latin1').replaceAll('aa/evil', '../evil'),
    'latin1',
  );
  expect(await outcome(fs.file('evil.zip').unzip('out'))).toEqual(new Error('Invalid path'));
  expect(await readdir(path.join(root, 'files/out'))).toEqual([]);
});

test('a copy that breaks off leaves the old file', async () => {
  await writeFile(path.join(root, 'files/old'), 'old');
  const source = fs.file('old');
  const broken = vi.spyOn(fs.storage, 'read').mockRejectedValueOnce(new Error('disk failure'));
  await writeFile(path.join(root, 'files/new'), 'new');
  expect(await outcome(fs.file('new').put(source))).toEqual(new Error('disk failure'));
  broken.mockRestore();
  expect(await content('old')).toBe('old');
});
