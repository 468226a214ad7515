import { readFile } from 'node:fs/promises';
import { strToU8, unzipSync, zipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { appIn, appName, describeOnPhone, useLauncher } from './launcher.ts';

const phone = await useLauncher();

/** Distributes another build; its start page bears the build's name. */
async function publish(name: string, spoil = (bytes: Uint8Array) => bytes): Promise<void> {
  const files = unzipSync(await readFile(`dist/www/phone/${appName}.zip`));
  const page = new TextDecoder().decode(files['client/offlineLocal.html']);
  files['client/offlineLocal.html'] = strToU8(page.replace('<body>', `<body data-build="${name}">`));
  phone.served.set(`/${appName}.zip`, spoil(zipSync(files, { level: 1 })));
  const url = `${phone.origin}/${appName}.zip`;
  phone.served.set('/update.json', JSON.stringify({ name: appName, url, version: 'Test', buildDate: name }));
}

describeOnPhone('an update of the app', { timeout: 120_000 }, () => {
  let page: Page;
  const log: string[] = [];
  const loads: string[] = [];

  const build = async (): Promise<string | undefined> =>
    (await appIn(page)).evaluate(() => document.body.dataset['build']);
  const isRunning = (name: string) => expect.poll(build, { timeout: 30_000 }).toBe(name);

  beforeAll(async () => {
    await publish('first');
    page = await phone.open();
    page.on('console', (message) => void log.push(message.text()));
    page.on('request', (request) => void loads.push(new URL(request.url()).pathname));
  });

  test('takes the place of the app that came with the launcher, and starts without a network', async () => {
    await isRunning('first');
    await page.context().setOffline(true);
    await page.reload();
    await isRunning('first');
    await page.context().setOffline(false);
  });

  test.each([
    ['is cut off', (bytes: Uint8Array) => bytes.subarray(0, bytes.length / 2)],
    ['is no archive', () => strToU8('<html>Bad gateway</html>')],
    ['holds no app', () => zipSync({ 'readme.txt': strToU8('nothing') })],
  ])('that %s leaves the old one, which starts at once and is not replaced again and again', async (name, spoil) => {
    await publish(name, spoil);
    loads.length = log.length = 0;
    await page.reload();
    await expect.poll(() => log.find((text) => text.includes('was not updated'))).toContain(name);
    await page.waitForEvent('load');
    await isRunning('first');
    await page.waitForTimeout(1500); // by then the documents have been asked for again
    await isRunning('first');
    expect(loads.filter((path) => path.endsWith('.zip'))).toHaveLength(1);
    // Somebody opens the launcher again.
    await publish(`${name}, mended`);
    await page.reload();
    await isRunning(`${name}, mended`);
    await publish('first');
    await page.reload();
    await isRunning('first');
  });

  test('that was cut off between its two renames is undone or finished by the next start', async () => {
    phone.served.delete('/update.json');
    await page.evaluate(async (name) => {
      const { root } = await new Promise<any>((done, fail) =>
        (globalThis as any).webkitRequestFileSystem(1, 1, done, fail),
      );
      const folder = (path: string, create = false): Promise<any> =>
        new Promise((done, fail) => root.getDirectory(path, { create }, done, fail));
      const [app, place] = [await folder(`apps/${name}`), await folder('replaced', true)];
      await new Promise((done, fail) => app.moveTo(place, name, done, fail));
    }, appName);
    await page.reload();
    await isRunning('first');
  });
});
