import http from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Browser, BrowserContext, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { sqliteWorker } from '../../scripts/build/sqlite-worker.mjs';
import { describeInChromium, launchChromium, scriptOf } from '../setup/chromium.ts';

declare global {
  var page: typeof import('./page.ts').page;
}

describeInChromium("a phone's page", () => {
  let browser: Browser;
  let server: http.Server;
  let context: BrowserContext;
  let tab: Page;
  let address: string;

  beforeAll(async () => {
    const files: Record<string, string | Uint8Array> = {
      '': '<script src="/page.js"></script>',
      'page.js': await scriptOf('test/database/page.ts'),
      ...(await sqliteWorker()),
    };
    const types: Record<string, string> = { js: 'text/javascript', wasm: 'application/wasm' };
    server = http.createServer(({ url = '/' }, response) => {
      const file = url.slice(1);
      response.writeHead(file in files ? 200 : 404, {
        'content-type': types[file.split('.').at(-1)!] ?? 'text/html',
      });
      response.end(files[file]);
    });
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    browser = await launchChromium();
    context = await browser.newContext();
    tab = await context.newPage();
    await tab.goto(address);
  });
  afterAll(async () => {
    await browser.close();
    server.close();
  });

  test('keeps its database when it is loaded again', async () => {
    expect(await tab.evaluate(() => globalThis.page.start())).toEqual([]);
    await tab.evaluate(() => globalThis.page.add('kept', 'commitTransaction'));
    await tab.evaluate(() => globalThis.page.add('dropped', 'rollbackTransaction'));
    await tab.reload();
    expect(await tab.evaluate(() => globalThis.page.start())).toEqual([{ Title: 'kept' }]);
  });

  test('keeps its database when there is no room for a new one', async () => {
    const browserSide = await context.newCDPSession(tab);
    const setRoom = (quotaSize?: number) =>
      browserSide.send('Storage.overrideQuotaForOrigin', { origin: address, quotaSize });
    await setRoom(1);
    await expect(tab.evaluate(() => globalThis.page.addDatabase('New'))).rejects.toThrow('disk I/O');
    await setRoom();
    expect(await tab.evaluate(() => globalThis.page.start())).toEqual([{ Title: 'kept' }]);
  });

  test('says so when another window has the database open', async () => {
    const second = await context.newPage();
    await second.goto(address);
    await expect(second.evaluate(() => globalThis.page.add('x', 'commitTransaction'))).rejects.toThrow(
      'another window of this app has it open',
    );
  });
});
