import type { Server as Site } from 'node:http';
import type { Browser, Page } from 'playwright-core';
import { Server } from 'socket.io';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { setHost } from '../../src/server/core/host.ts';
import { handleMessage } from '../../src/server/core/process/start.ts';
import '../../src/server/device/register.ts';
import type { UiEvent } from '../../src/shared/wire/ui-event.ts';
import { describeInChromium, launchChromium } from '../setup/chromium.ts';
import './app.ts';
import { startSite } from './site.ts';

/** The same server side as the page has, for the page that reaches it over a socket. */
function serveOnline(site: Site): void {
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
let site: Site;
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
    ({ site, origin } = await startSite('app', 'Greeting'));
    serveOnline(site);
    browser = await launchChromium();
  });
  afterAll(async () => {
    await browser?.close();
    site?.close();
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
