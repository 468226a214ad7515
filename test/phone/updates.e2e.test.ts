import { readFile } from 'node:fs/promises';
import { strToU8, unzipSync, zipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { appIn, appName, describeOnPhone, useLauncher } from './launcher.ts';

const phone = await useLauncher();

/** Distributes another build; its start page bears the build's name. */
async function publish(name: string, spoil = (bytes: Uint8Array): Uint8Array => bytes): Promise<void> {
  const files = unzipSync(await readFile(`dist/www/phone/${appName}.zip`));
  const page = new TextDecoder().decode(files['client/offlineLocal.html']);
  files['client/offlineLocal.html'] = strToU8(page.replace('<body>', `<body data-build="${name}">`));
  phone.served.set(`/${appName}.zip`, spoil(zipSync(files, { level: 1 })));
  const url = `${phone.origin}/${appName}.zip`;
  phone.served.set('/update.json', JSON.stringify({ name: appName, url, version: 'Test', buildDate: name }));
}

/** Somebody closes the launcher and opens it again. */
async function openAgain(page: Page): Promise<Page> {
  const next = await page.context().newPage();
  await page.close();
  await next.goto(phone.origin);
  return next;
}

const isRunning = (page: Page, name: string | undefined) =>
  expect
    .poll(async () => (await appIn(page)).evaluate(() => document.body.dataset['build']), { timeout: 40_000 })
    .toBe(name);

describeOnPhone('an update of the app', { timeout: 180_000 }, () => {
  test('takes the place of the app that came with the launcher, for good', async () => {
    await publish('first');
    let page = await phone.open();
    await isRunning(page, 'first');
    await page.context().setOffline(true);
    page = await openAgain(page);
    await isRunning(page, 'first');

    // As if the next update had ended between its two renames.
    await page.evaluate(async (name) => {
      const { root } = await new Promise<any>((done, fail) =>
        (globalThis as any).webkitRequestFileSystem(1, 1, done, fail),
      );
      const folder = (path: string, create = false): Promise<any> =>
        new Promise((done, fail) => root.getDirectory(path, { create }, done, fail));
      const [app, place] = [await folder(`apps/${name}`), await folder('replaced', true)];
      await new Promise((done, fail) => app.moveTo(place, name, done, fail));
    }, appName);
    await isRunning(await openAgain(page), 'first');
  });

  test('that is damaged leaves the old one, and is not tried again and again', async () => {
    await publish('first');
    let page = await phone.open();
    await isRunning(page, 'first');
    for (const [name, spoil] of Object.entries({
      'cut off': (bytes: Uint8Array) => bytes.subarray(0, bytes.length / 2),
      'no archive': () => strToU8('<html>Bad gateway</html>'),
      'without an app': () => zipSync({ 'readme.txt': strToU8('nothing') }),
    })) {
      await publish(name, spoil);
      const log: string[] = [];
      page.context().on('console', (message) => void log.push(message.text()));
      page = await openAgain(page);
      const failures = (): string[] => log.filter((text) => text.includes('was not updated'));
      await expect.poll(failures).toHaveLength(1);
      expect(failures()[0]).toContain(name);
      await isRunning(page, 'first');
      await page.waitForTimeout(1000); // by then the launcher has asked for updates again
      expect(failures()).toHaveLength(1);
    }
    await publish('mended');
    await isRunning(await openAgain(page), 'mended');
  });
});
