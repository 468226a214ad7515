import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Browser, Page } from 'playwright-core';
import { Server } from 'socket.io';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { pageScript } from '../../scripts/build/page-scripts.mjs';
import { setHost } from '../../src/server/core/host.ts';
import { handleMessage } from '../../src/server/core/process/start.ts';
import '../../src/server/device/register.ts';
import type { UiEvent } from '../../src/shared/wire/ui-event.ts';
import { describeInChromium, launchChromium } from '../setup/chromium.ts';
import './app.ts';

/** The built pages with the test's own app in place of the club's. */
const replaced: Record<string, string> = {
  '/www/classes.js': `OfflineBuild = true; App.classesToLoad = ['../server/classes/Test/Greeting'];`,
  '/server/app.js': '',
  '/favicon.ico': '',
};

const site = createServer((request, response) => {
  const { pathname } = new URL(request.url!, 'http://site');
  const type = { html: 'text/html', css: 'text/css' }[pathname.split('.').at(-1)!] ?? 'text/javascript';
  const send = (status: number, content: string | Buffer): void =>
    void response.writeHead(status, { 'Content-Type': type }).end(content);
  if (pathname in replaced) send(200, replaced[pathname]!);
  else
    readFile(`dist${pathname}`).then(
      (file) => send(200, file),
      () => send(404, ''),
    );
});

/** The same server side as the page has, for the page that reaches it over a socket. */
function serveOnline(): void {
  const sockets = new Server(site);
  setHost({
    mode: 'process',
    send: (message) => message.type === 'pr' && void sockets.emit('appmsg', { content: message.content }),
    exit() {},
    install() {},
  });
  sockets.on('connection', (socket) =>
    socket.on('appmsg', ({ events: content }: { events: UiEvent[] }) =>
      handleMessage({ type: 'appmsg', sid: 's1', cid: 'c1', content }),
    ),
  );
}

let browser: Browser;
let origin: string;
const faults: string[] = [];

async function open(address: string): Promise<Page> {
  const page = await browser.newPage();
  // Where the client's page finds the session that the host has given it.
  await page.addInitScript(() => sessionStorage.setItem('sid', 's1'));
  page.on('pageerror', ({ message }) => void faults.push(message));
  page.on('console', (line) => line.type() === 'error' && void faults.push(line.text()));
  page.on('dialog', (dialog) => void dialog.accept());
  await page.goto(origin + address);
  return page;
}

/** What the user sees before and after a press, with the place of the focus. */
async function press(page: Page): Promise<unknown[]> {
  const app = page.locator('#app-ui');
  const seen = [await page.locator('span').innerText(), await app.innerHTML()];
  await page.getByText('Anna').click();
  await page.locator('input:focus').waitFor();
  return [...seen, await page.locator('span').innerText(), await app.innerHTML()];
}

describeInChromium('a page with both sides', () => {
  beforeAll(async () => {
    const script = await pageScript(['../test/both-sides/app'], { minify: true, names: false });
    replaced['/server/classes/Test/Greeting.js'] = script.text;
    serveOnline();
    await new Promise<void>((done) => void site.listen(0, '127.0.0.1', done));
    origin = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
    browser = await launchChromium();
  });
  afterAll(async () => {
    await browser?.close();
    site.close();
  });

  test('shows and does the same as over a socket, and keeps its cookies', async () => {
    const page = await open('/www/offline.html');
    const seen = await press(page);
    expect([seen[0], seen[2]]).toEqual(['Who are you?', 'Hello, Anna']);
    for (const other of ['/www/client.html', '/www/offline-sources.html']) {
      expect(await press(await open(other))).toEqual(seen);
    }
    await page.reload();
    await page.getByText('Welcome back, Anna').waitFor();
    expect(faults).toEqual([]);
  });

  test('fetches its CSV parser when that is first used', async () => {
    const page = await open('/www/offline.html');
    await page.getByText('Anna').waitFor();
    const seen = await page.evaluate(async () => {
      const { Papaparse } = (globalThis as unknown as { App: { Papaparse: typeof CsvParser } }).App;
      const csv = new Papaparse();
      const init = (): Promise<unknown> => new Promise((done) => csv.init((_, error) => done(error)));
      const early = await new Promise((done) =>
        csv.parseFile({}, undefined, (_, error) => done(error?.message)),
      );
      await Promise.all([init(), init()]);
      return [early, csv.parseString('a,b').data, document.querySelectorAll('#csv-parser').length];
    });
    expect(seen).toEqual(["Paparse isn't initialized", [['a', 'b']], 1]);
  });
});

/** As the page's own code sees it, with callbacks. */
declare class CsvParser {
  init(done: (result: unknown, error?: unknown) => void): void;
  parseString(text: string): { data: unknown };
  parseFile(file: unknown, config: unknown, done: (result: unknown, error?: Error) => void): void;
}
