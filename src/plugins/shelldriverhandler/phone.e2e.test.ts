import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { startEchoServer } from '../../../test/files/echo-server.ts';
import { describeInChromium, launchChromium, scriptOf } from '../../../test/setup/chromium.ts';

declare global {
  var handler: typeof import('../../../test/phone/file-handler-page.ts').handler;
}

describeInChromium('the apps on a phone', () => {
  let browser: Browser;
  let page: Page;
  let server: Awaited<ReturnType<typeof startEchoServer>>;

  beforeAll(async () => {
    const script = await scriptOf('test/phone/file-handler-page.ts');
    server = await startEchoServer({ '/': '<script src="/page.js"></script>', '/page.js': script });
    browser = await launchChromium();
    page = await browser.newPage();
    await page.goto(server.origin);
  });
  beforeEach(() =>
    page.evaluate(async () => {
      const { ask, folder } = globalThis.handler;
      for (const app of ['club', 'other'] as const) await ask(app, 'removeDirRecursive', folder(''));
    }),
  );
  afterAll(async () => {
    await browser.close();
    await server.stop();
  });

  test('have their requests on a file done in the order in which they have asked', async () => {
    const answers = await page.evaluate(async () => {
      const { ask, file, store } = globalThis.handler;
      return [await store('club', 'a.txt', 'one ', 'two'), await ask('club', 'readAll', file('a.txt'))];
    });
    expect(answers).toEqual([[[], [], [], []], ['one two']]);
  });

  test('reach no files but their own', async () => {
    const answers = await page.evaluate(async () => {
      const { ask, file, folder, store } = globalThis.handler;
      await store('other', 'secret.txt', 'secret');
      await store('club', 'a.txt', 'a');
      return {
        create: await ask('club', 'createFile', file('../evil.txt', 'x')),
        read: await ask('club', 'readAll', file('b/../../Other/secret.txt')),
        exists: await ask('club', 'fileExists', file('../Other/secret.txt')),
        copy: await ask('club', 'copyFile', file('a.txt'), file('../Other/a.txt')),
        rename: await ask('club', 'renameObject', file('a.txt'), '../Other/a.txt'),
        takeOver: await ask('club', 'renameObject', folder(''), 'Other'),
        upload: await ask('club', 'httpRequest', { url: '/mark' }, 'UPLOAD', {
          _file: { path: '../Other/secret.txt', type: 'permanent' },
        }),
        missing: await ask('club', 'readAll', file('none.txt')),
        inside: await ask('club', 'readAll', file('/b/../a.txt')),
        list: await ask('club', 'readDirectory', folder(''), null),
        others: await ask('other', 'readDirectory', folder(''), null),
      };
    });
    const refused = 'SECURITY_ERR';
    expect(answers).toEqual({
      create: [refused],
      read: [null, refused],
      exists: [false],
      copy: [refused],
      rename: [refused],
      takeOver: [refused],
      upload: [{ error: refused }],
      missing: [null, 'NOT_FOUND_ERR'],
      inside: ['a'],
      list: [[{ path: 'a.txt', type: 'file' }]],
      others: [[{ path: 'secret.txt', type: 'file' }]],
    });
  });

  test('call only what the handler offers', async () => {
    const refused = await page.evaluate(() =>
      Promise.all(
        ['readLine', 'zipFile', 'entryOf', 'constructor', 'put'].map((name) =>
          globalThis.handler.ask('club', name, globalThis.handler.file('a.txt')),
        ),
      ),
    );
    expect(refused).toEqual(Array(5).fill(['Method not supported inside shell']));
  });

  test('leave no file open when they stop', async () => {
    const answers = await page.evaluate(async () => {
      const { apps, ask, file } = globalThis.handler;
      await ask('club', 'createFile', file('a.txt', 'x'));
      apps.club.stop();
      return ask('club', 'write', file('a.txt', 'x'), 'late', null, null, null);
    });
    expect(answers).toEqual(['File not open for write']);
  });

  test('unpack archives into the folder that they name and nowhere else', async () => {
    const answers = await page.evaluate(async () => {
      const { ask, file, folder, store, storeArchive } = globalThis.handler;
      await storeArchive('club', 'a.zip', ['in/x.txt', '../../Other/evil.txt', '../evil.txt']);
      await store('club', 'b.zip', 'no archive');
      return [
        await ask('club', 'unzip', file('a.zip'), folder('out')),
        await ask('club', 'unzip', file('b.zip'), folder('out')),
        await ask('club', 'readDirectory', folder(''), 5),
        await ask('other', 'readDirectory', folder(''), 5),
      ];
    });
    const names = (answers[2]![0] as { path: string }[]).map(({ path }) => path).sort();
    expect([answers[0], answers[1], names, answers[3]]).toEqual([
      [],
      ['unknown error'],
      ['a.zip', 'b.zip', 'out', 'out/in', 'out/in/x.txt'],
      [[]],
    ]);
  });

  test('load and send files, and keep the old one when nothing comes', async () => {
    const answers = await page.evaluate(async () => {
      const { apps, ask, file, store } = globalThis.handler;
      await store('club', 'a.txt', 'old');
      const _file = { path: 'a.txt', type: 'permanent' };
      const load = (url: string) => ask('club', 'httpRequest', { url }, 'DOWNLOAD', { _file });
      const found = [await load('/none'), await ask('club', 'readAll', file('a.txt')), await load('/mark')];
      const sent = await ask('club', 'httpRequest', { url: '/echo' }, 'UPLOAD', {
        _file,
        _fileName: 'b.txt',
      });
      // An app that a server runs has no business with the addresses of the phone.
      apps.club.isOnline = true;
      const refused = await ask('club', 'httpRequest', { url: location.href }, 'GET', {});
      apps.club.isOnline = false;
      return [...found, (sent[0] as { body: string }).body.includes('b.txt'), refused];
    });
    expect(answers).toEqual([
      [{ error: 'INVALID_URL_ERR' }],
      ['old'],
      [{ publicUrl: `filesystem:${server.origin}/persistent/fs/Club/a.txt` }],
      true,
      [{ error: 'SECURITY_ERR' }],
    ]);
  });
});
