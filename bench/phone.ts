import { existsSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { gzipSync } from 'node:zlib';
import { chromium, type Browser, type Page } from 'playwright-core';
import { serveLauncher } from '../scripts/serve-launcher.mjs';
import { findChromium } from '../src/server/services/pages/find-chromium.ts';
import type { Figure } from './server-core.ts';

/** The app on a phone: the launcher on the real hybrid host in a browser, without a network behind it. */

const starts = 7;
const requests = 500;
const name = 'CorvalleApp';

const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1]!;

/** What the page has loaded of the launcher itself so far, without its host and fonts, in packed KB. */
async function launcherSize(page: Page): Promise<number> {
  const loaded = await page.evaluate(() =>
    performance.getEntriesByType('resource').map(({ name: address }) => new URL(address).pathname),
  );
  const files = new Set(['/index.html', ...loaded.filter((address) => /^\/(js|css)\//.test(address))]);
  const sizes = [...files].map(async (file) => {
    const content = await readFile(`phone/www${file}`).catch(() => ''); // the splash screen has no script
    return content.length && gzipSync(content, { level: 9 }).length;
  });
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size) / 1024;
}

/** From the moment when the phone is ready until the app's first screen stands. */
async function start(page: Page, origin: string): Promise<number> {
  await page.goto(origin);
  return page.evaluate(async (id) => {
    while (!document.querySelector(`#${id}.effect-fadeIn`)) await new Promise(requestAnimationFrame);
    return performance.now() - (globalThis as any).readyAt;
  }, name);
}

/** The same page without a launcher, from its first byte on. */
async function startAlone(page: Page, origin: string): Promise<number> {
  await page.goto(`${origin}/alone/client/offline.html`);
  return page.evaluate(async () => {
    while (!document.body.textContent?.includes('Registrati')) await new Promise(requestAnimationFrame);
    return performance.now();
  });
}

/** A question of the app to the phone, and its answer. */
const ask = (page: Page): Promise<number> =>
  page.frames()[1]!.evaluate(async (count) => {
    const begun = performance.now();
    for (let i = 0; i < count; i++) {
      parent.postMessage({ obj: 'device-lscookies', id: 'getCookies', cnt: {}, cbId: `bench${i}` }, '*');
      await new Promise<void>((done) => {
        const listen = ({ data }: MessageEvent): void => {
          if (data?.content?.cbId !== `bench${i}`) return;
          removeEventListener('message', listen);
          done();
        };
        addEventListener('message', listen);
      });
    }
    return (performance.now() - begun) / count;
  }, requests);

/** An update of the app as the launcher makes it, from the archive on. */
const install = (page: Page, archive: string): Promise<number> =>
  page.evaluate(async (content) => {
    const { phone } = (globalThis as any).load('web/phone/host');
    const root = await phone.files.root('data');
    const call = (act: (done: unknown, fail: unknown) => void): Promise<any> => new Promise(act);
    const file = await call((done, fail) => root.getFile('bench.zip', { create: true }, done, fail));
    const bytes = await (await fetch(`data:application/zip;base64,${content}`)).blob();
    await (globalThis as any).load('web/files/entries').writeFile(file, bytes);
    const folder = await call((done, fail) => root.getDirectory('bench', { create: true }, done, fail));
    const begun = performance.now();
    await (globalThis as any).load('web/phone/archives').unpackFile(file, folder);
    const time = performance.now() - begun;
    await call((done, fail) => folder.removeRecursively(done, fail));
    return time;
  }, archive);

export async function measurePhone(): Promise<Figure[]> {
  const archive = `dist/www/phone/${name}.zip`;
  const figures: Figure[] = [
    {
      what: 'phone: package of the app',
      measured: (await stat(archive)).size / 1_048_576,
      limit: 1.7,
      unit: 'MB',
    },
  ];
  if (!existsSync('phone/platforms/browser')) return figures;
  const { origin, server } = await serveLauncher(0, async (address) => {
    const [, file] = /^\/alone\/(.+)$/.exec(address) ?? [];
    return file && readFile(`dist/${file.replace('client/', 'www/').replace(/^resources/, 'www/resources')}`);
  });
  let browser: Browser | undefined;
  try {
    browser = await chromium.launch({ executablePath: findChromium()!, args: ['--no-sandbox'] });
    const context = await browser.newContext({ viewport: { width: 390, height: 844 }, locale: 'it-IT' });
    await context.addInitScript(() => {
      document.addEventListener('deviceready', () => ((globalThis as any).readyAt = performance.now()));
    });
    const page = await context.newPage();
    await start(page, origin); // fills the browser's caches
    const times: number[] = [];
    const alone: number[] = [];
    for (let i = 0; i < starts; i++) {
      times.push(await start(page, origin));
      alone.push(await startAlone(page, origin));
    }
    await start(page, origin);
    await page.waitForTimeout(2000); // the app has more to do than to show its screen
    const size = await launcherSize(page);
    const answers: number[] = [];
    for (let i = 0; i < 5; i++) answers.push(await ask(page));
    const content = (await readFile(archive)).toString('base64');
    const updates = [];
    for (let i = 0; i < 3; i++) updates.push(await install(page, content));
    figures.push(
      { what: "phone: the launcher's own files for the club, packed", measured: size, limit: 40, unit: 'KB' },
      { what: 'phone: from ready to the first screen', measured: median(times), limit: 1500, unit: 'ms' },
      {
        what: 'phone: the same, beside the page alone',
        measured: median(times) / median(alone),
        limit: 1,
        unit: 'x',
      },
      {
        what: 'phone: a request of the app and its answer',
        measured: median(answers),
        limit: 0.3,
        unit: 'ms',
      },
      { what: 'phone: unpacking an update', measured: median(updates), limit: 600, unit: 'ms' },
    );
  } finally {
    await browser?.close();
    server.closeAllConnections();
    server.close();
  }
  return figures;
}
