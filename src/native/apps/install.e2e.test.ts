import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startEchoServer } from '../../../test/files/echo-server.ts';
import { describeInChromium, launchChromium, scriptOf } from '../../../test/setup/chromium.ts';

declare global {
  var installs: typeof import('../../../test/phone/install-page.ts').installs;
}

describeInChromium('an app on the phone', () => {
  let browser: Browser;
  let page: Page;
  let server: Awaited<ReturnType<typeof startEchoServer>>;

  beforeAll(async () => {
    const script = await scriptOf('test/phone/install-page.ts');
    server = await startEchoServer({ '/': '<script src="/page.js"></script>', '/page.js': script });
    browser = await launchChromium();
    page = await browser.newPage();
    await page.goto(server.origin);
  });
  afterAll(async () => {
    await browser.close();
    await server.stop();
  });

  test('keeps its package until another one is whole', async () => {
    const outcomes = await page.evaluate(async () => {
      const found: unknown[] = [];
      for (const url of ['cut', 'one', 'cut', 'page', 'other', 'missing', 'two']) {
        found.push(await globalThis.installs.install('club', `${url}.zip`));
      }
      return found;
    });
    expect(outcomes).toEqual([
      [expect.any(String), undefined],
      ['installed', 'one.zip'],
      [expect.any(String), 'one.zip'],
      [expect.any(String), 'one.zip'],
      ['error unzipping app', 'one.zip'],
      ['INVALID_URL_ERR', 'one.zip'],
      ['installed', 'two.zip'],
    ]);
    expect(
      await page.evaluate(() => globalThis.installs.folders('liveupdate/club', 'replaced/club')),
    ).toEqual([]);
  });

  test('survives a swap that was cut off', async () => {
    const swap = (after: 'first' | 'second') =>
      page.evaluate((when) => globalThis.installs.cutSwap('club', when), after);
    await page.evaluate(() => globalThis.installs.install('club', 'one.zip'));
    expect(await swap('first')).toBe('one.zip');
    expect(await swap('second')).toBe('two.zip');
  });

  test('goes with its own files, and never with those of others', async () => {
    const left = await page.evaluate(async () => {
      for (const name of ['club', 'club-2']) await globalThis.installs.install(name, 'one.zip');
      const outcomes = [];
      for (const name of ['', '.', '..', 'club/client', 'club', 'club']) {
        outcomes.push((await globalThis.installs.uninstall(name)) ?? 'gone');
      }
      const folders = await globalThis.installs.folders('apps/club', 'fs/club', 'apps/club-2', 'fs/club-2');
      return { outcomes, folders };
    });
    const refused = expect.stringContaining('is no name of an app');
    expect(left.outcomes).toEqual([refused, refused, refused, refused, 'gone', 'NOT_FOUND_ERR']);
    expect(left.folders).toEqual(['apps/club-2', 'fs/club-2']);
  });
});
