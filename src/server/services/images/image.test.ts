import fs from 'node:fs/promises';
import { createRequire } from 'node:module';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeWith } from '../../../../test/setup/describe-with.ts';
import { outcome } from '../../../../test/setup/waiting.ts';
import type { StorageKind } from '../../../shared/files/contract.ts';
import type { Session } from '../../core/session/session.ts';
import type { File } from '../../fs/file.ts';
import { NodeDriver } from '../../fs/node/node-driver.ts';
import { settings } from '../settings.ts';
import { GM } from './image.ts';
import { argumentCounts } from './operations.ts';

let folder: string;
let app: Session;
const file = (name: string, type?: StorageKind): File => (app.fs as unknown as NodeDriver).file(name, type);
const diskPath = (name: string): string => path.join(folder, 'files', name);
/**
 * The default of 60 by 40 is what later size checks of saved blanks expect.
 */
const blank = (color: string, width = 60, height = 40): GM => new GM(app, { width, height, color });
const sizeOf = async (name: string): Promise<unknown> => outcome(new GM(app, name).size());

beforeAll(async () => {
  folder = await fs.mkdtemp(path.join(os.tmpdir(), 'images-'));
  // `files` takes names given without a type, and `resources` those of type `resource`; `private`
  // lies inside `files`, so it also shows in listings of that folder.
  for (const place of ['files/private', 'resources'])
    await fs.mkdir(path.join(folder, place), { recursive: true });
  app = { id: 's1', fs: new NodeDriver({ rootPath: folder }) } as unknown as Session;
});
afterAll(() => fs.rm(folder, { recursive: true }));

test('the tool knows every operation', () => {
  const tool = (createRequire(import.meta.url)('gm') as { prototype: object }).prototype;
  const files = [
    'append',
    'file',
    'map',
    'mask',
    'outputDirectory',
    'profile',
    'texture',
    'tile',
    'composite',
  ];
  // Methods of `GM` look these names up on the tool's object only when they are called, so a name
  // that the tool lacks would otherwise show up first in a running app.
  const all = [...argumentCounts.keys(), ...files, 'font', 'drawText', 'set'];
  expect(all.filter((name) => !(name in tool))).toEqual([]);
});

test('a QR code comes as text at once, or as a file', async () => {
  let svg: unknown;
  const withCallback = GM as unknown as { createQRCode(...args: unknown[]): void };
  withCallback.createQRCode(app, 'CVR', undefined, undefined, (text: unknown) => (svg = text));
  // Nothing is awaited before this check: it holds only if the callback has run before
  // `createQRCode` returned.
  expect(svg).toContain('<svg');
  const made = (await outcome(GM.createQRCode(app, 'CVR', 'code.png'))) as File;
  // A PNG begins with a byte that is no ASCII, followed by these three letters; the end index 4 is
  // exclusive.
  expect((await fs.readFile(diskPath(made.path))).toString('latin1', 1, 4)).toBe('PNG');
  await expect(outcome(GM.createQRCode(app, 'x'.repeat(9999), 'code.png'))).rejects.toThrow('too big');
  // The text that was too big was aimed at the same name, so the listing also proves that its
  // failure left no extra file behind.
  expect((await fs.readdir(path.join(folder, 'files'))).toSorted()).toEqual(['code.png', 'private']);
});

test('a missing tool says what to install', async () => {
  const { program } = settings.images;
  settings.images.program = 'no-such-tool';
  await expect(outcome(blank('red').save('red.png'))).rejects.toThrow('Install GraphicsMagick');
  settings.images.program = program;
});

describeWith('gm', 'graphicsmagick')('a picture', () => {
  test('keeps what is set on it, and its place', async () => {
    const picture = blank('red');
    await expect(outcome(picture.save())).rejects.toThrow('Invalid path');
    expect(picture.path).toBe('');
    picture.resize(30, 20);
    await outcome(picture.save('red.jpg'));
    await outcome(picture.save('red.png'));
    // With the file gone, only a `save` without a name that goes to the last place can bring it
    // back for the size check.
    await fs.rm(diskPath('red.png'));
    await outcome(picture.save());
    expect(await Promise.all([sizeOf('red.jpg'), sizeOf('red.png')])).toEqual(
      Array(2).fill({ width: 30, height: 20 }),
    );
    expect(await outcome(new GM(app, 'red.png').format())).toBe('PNG');
    expect((await outcome(picture.getBuffer('gif'))).toString('latin1', 0, 4)).toBe('GIF8');
  });

  test('becomes a thumbnail, and mixes with others', async () => {
    await outcome(blank('blue', 90, 40).save('blue.png'));
    const blue = new GM(app, 'blue.png');
    await outcome(blue.thumb(20, 20, file('thumb.jpg'), 80));
    expect(await sizeOf('thumb.jpg')).toEqual({ width: 20, height: 20 });
    // Morphing yields several frames but a JPEG holds one: `write` is asked for frame 1, the step
    // between the two, and `keepFrame` deletes the others.
    await outcome(blue.morph(file('blue.png'), file('between.jpg')));
    expect(await sizeOf('between.jpg')).toEqual({ width: 90, height: 40 });
    blue.append(file('blue.png'), true);
    await outcome(blue.save('two.png'));
    // The second save must still read `blue.png`, although the picture's place is now `two.png`:
    // 90 + 90 gives 180, while reading its own result would give 180 + 90 = 270.
    await outcome(blue.save('two.png'));
    expect(await sizeOf('two.png')).toEqual({ width: 180, height: 40 });
    expect((await fs.readdir(path.join(folder, 'files'))).filter((name) => name.startsWith('.'))).toEqual([]);
  });

  test('compares with others, and a broken one keeps the old file', async () => {
    await outcome(blank('red').save('a.png'));
    await outcome(blank('blue').save('b.png'));
    const options = { file: file('differences.png') as File | string };
    expect(await outcome(blank('red').compare(file('a.png'), file('a.png')))).toMatchObject({
      isEqual: true,
    });
    expect(await outcome(blank('red').compare(file('a.png'), file('b.png'), options))).toMatchObject({
      isEqual: false,
    });
    // `compare` writes the resolved disk path back into the caller's options object.
    expect(options.file).toBe(diskPath('differences.png'));
    // Fifty bytes hold the PNG signature and header chunk (8 + 25) but not the whole picture, so
    // the file still looks like a PNG and fails only when it is decoded.
    await fs.writeFile(diskPath('broken.png'), (await fs.readFile(diskPath('a.png'))).subarray(0, 50));
    const answer = await new Promise((done) => {
      blank('red').compare(file('broken.png'), file('b.png'), (record, error) =>
        done([record?.err === error, !!error]),
      );
    });
    expect(answer).toEqual([true, true]);
    await expect(outcome(new GM(app, 'broken.png').save('b.png'))).rejects.toThrow(
      'The image tool has failed',
    );
    expect(await sizeOf('b.png')).toEqual({ width: 60, height: 40 });
  });

  test('reaches no place that the app may not', async () => {
    await outcome(blank('red').save('a.png'));
    await fs.copyFile(diskPath('a.png'), path.join(folder, 'resources/a.png'));
    const resource = file('a.png', 'resource');
    const picture = new GM(app, resource);
    // The constructor asks for a place that may be written. A resource has none, so the path stays
    // empty, and `save` and `size` fail later instead of the constructor.
    expect(picture.path).toBe('');
    for (const refused of [
      () => picture.save(),
      () => picture.size(),
      () => blank('red').thumb(9, 9, resource),
      () => blank('red').compare(file('a.png'), file('a.png'), { file: resource }),
    ]) {
      await expect(outcome<unknown>(refused())).rejects.toThrow('Invalid path');
    }
    // `mask` asks for a writable place and `texture` only for a readable one. Both check when
    // called, not at the save.
    expect(() => blank('red').mask(resource)).toThrow('Invalid path');
    expect(() => blank('red').texture(resource)).not.toThrow();
    expect(() => new GM(app, '../../x.png')).toThrow('Invalid path ../../x.png');
  });

  test('shows no private one: neither a drawing in disguise, nor a text, nor a name', async () => {
    const secret = diskPath('private/secret.png');
    await outcome(blank('blue').save('a.png'));
    await fs.copyFile(diskPath('a.png'), secret);
    const link = `<svg xmlns="http://www.w3.org/2000/svg" width="60" height="40"><image href="${secret}"/></svg>`;
    await fs.writeFile(diskPath('x.jpg'), link);
    await fs.writeFile(diskPath('*.png'), await fs.readFile(diskPath('a.png')));
    await expect(outcome(new GM(app, 'x.jpg').save('y.png'))).rejects.toThrow('is no picture');
    await expect(outcome(new GM(app, '*.png').save('y.png'))).rejects.toThrow('neither "*" nor "?"');
    const drawing = blank('white');
    // `draw` itself accepts the text; the refusal comes when the picture is written.
    drawing.draw(`image Over 0,0 60,40 "${secret}"`);
    await expect(outcome(drawing.save('y.png'))).rejects.toThrow('A drawing may not name files');

    const written = blank('white');
    written.drawText(0, 20, `\\" image Over 0,0 60,40 '${secret}' "`);
    const plain = (await outcome(written.getBuffer('rgb'))).toString('latin1');
    // The copied picture is blue and the canvas white, so one pixel of 0, 0, 255 in the raw bytes
    // would show that the text had been run as a drawing command.
    expect(plain).not.toContain('\x00\x00\xFF');
  });

  test('shows texts as they are given', async () => {
    const drawn = async (text: string): Promise<string> => {
      const picture = blank('white', 200);
      picture.drawText(5, 20, text);
      return (await outcome(picture.getBuffer('rgb'))).toString('latin1');
    };
    // Each pair would look the same if the tool read escapes: `%w` would become the width, 200,
    // `\n` a line break, and `%%` a single percent sign.
    expect(await drawn('%w')).not.toBe(await drawn('200'));
    expect(await drawn('a\\nb')).not.toBe(await drawn('a\nb'));
    expect(await drawn('100%')).not.toBe(await drawn('100%%'));
  });

  test('keeps texts as they are given, and never the content of a file', async () => {
    await fs.writeFile(diskPath('private/secret.txt'), 'secret');
    for (const text of [`@${diskPath('private/secret.txt')}`, '100% %i', 'a\\nb &lt; "c"']) {
      const picture = blank('red');
      picture.comment('an old one');
      // The later comment must replace the earlier one: `identify` has to give back exactly this
      // text.
      picture.comment(text);
      await outcome(picture.save('kept.png'));
      expect(await outcome(new GM(app, 'kept.png').identify())).toMatchObject({ Comment: text });
    }
  });

  test('that is too large is refused at once', async () => {
    const started = performance.now();
    // These sides make 400 million pixels; the time check below tells a refusal up front from one
    // after long work.
    await expect(outcome(blank('red', 20_000, 20_000).save('large.png'))).rejects.toThrow(/limit/i);
    expect(performance.now() - started).toBeLessThan(5000);
  });
});
