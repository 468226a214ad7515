/*
 * Runs the same file and request tables inside Chromium and compares them with what the tables
 * expect of a page. One echo server delivers the page, its script and the launcher, and also
 * answers the requests. Three frames are prepared once: a plain page, one without the older file
 * system and one inside a launcher. The tests call `appFiles` in a frame through evaluate, so
 * arguments and results have to survive the transfer between page and test.
 */
import type { Browser, Frame, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium, scriptOf } from '../setup/chromium.ts';
import { startEchoServer } from './echo-server.ts';
import { cases } from './operations.ts';
import { requests } from './requests.ts';

declare global {
  var appFiles: typeof import('./app-page.ts').appFiles;
}

describeInChromium('a page', () => {
  let browser: Browser;
  let server: Awaited<ReturnType<typeof startEchoServer>>;
  /** The app's page, alone and in a launcher's frame. */
  const apps = {} as Record<'sandbox' | 'private' | 'shell', Frame>;

  beforeAll(async () => {
    server = await startEchoServer({
      '/': '<script src="/app.js"></script>',
      '/app.js': await scriptOf('test/files/app-page.ts'),
      '/launcher': '<script src="/launcher.js"></script><iframe src="/"></iframe>',
      '/launcher.js': await scriptOf('test/files/launcher-page.ts'),
      '/apps/club/resources/texts.xml': '<root/>',
    });
    browser = await launchChromium();
    // All pages have the same origin; a context of its own keeps the stored files of each apart.
    const newPage = async (): Promise<Page> => (await browser.newContext()).newPage();
    const [own, other, launcher] = [await newPage(), await newPage(), await newPage()];
    await own.goto(server.origin);
    // Most browsers have only the newer file system.
    await other.addInitScript(() => void Reflect.deleteProperty(window, 'webkitRequestFileSystem'));
    // An init script takes effect in documents loaded after it was added, so the page is opened
    // only now.
    await other.goto(server.origin);
    await launcher.goto(`${server.origin}/launcher`);
    apps.sandbox = own.mainFrame();
    apps.private = other.mainFrame();
    // Frame 0 is the launcher's own page, frame 1 the app in its iframe.
    apps.shell = launcher.frames()[1]!;
  });
  afterAll(async () => {
    await browser.close();
    await server.stop();
  });

  test.each(['sandbox', 'private', 'shell'] as const)(
    'does with files what a server does: %s',
    async (place) => {
      const results = await apps[place].evaluate(() => globalThis.appFiles.cases());
      // In the launcher a case may expect a refusal; without one it expects the common result.
      const wanted = cases.map(({ gives, shell }) => (place === 'shell' && shell) || gives);
      expect(byName(cases, results)).toEqual(byName(cases, wanted));
    },
  );

  test('sends requests', async () => {
    const results = await apps.sandbox.evaluate(() => globalThis.appFiles.requests());
    // Asks whether `page` is there, not whether it is truthy, so that an empty expectation would
    // count too.
    const wanted = requests.map((one) => ('page' in one ? one.page : one.gives));
    expect(byName(requests, results)).toEqual(byName(requests, wanted));
  });

  test('fetches the resources that were shipped with the app', async () => {
    // The function runs in the page and cannot see `path`, so the path is handed over as an
    // argument.
    const read = (path: string) => apps.sandbox.evaluate((name) => globalThis.appFiles.resource(name), path);
    expect(await read('/apps/club/resources/texts.xml')).toBe('<root/>');
    // A failed read comes back as a value, and String makes its message comparable.
    expect(String(await read('/apps/club/resources/none.xml'))).toMatch(/answered with status 404$/);
  });

  test('lets the phone send its requests', async () => {
    expect(await apps.shell.evaluate(() => globalThis.appFiles.onPhone())).toEqual([
      undefined,
      undefined,
      `filesystem:${server.origin}/persistent/fs/app/down.txt`,
      true,
      7,
      'unknown error',
    ]);
  });
});

/**
 * Keyed by name, a difference names the case; two cases with one name would hide each other.
 */
const byName = (table: { name: string }[], results: unknown[]): Record<string, unknown> =>
  Object.fromEntries(table.map(({ name }, i) => [name, results[i]]));
