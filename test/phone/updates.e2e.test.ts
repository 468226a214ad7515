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

describeOnPhone('an update of the app', () => {
  test('takes the place of the app for good, and a damaged one leaves it alone', async () => {
    await publish('first');
    let page = await phone.open();
    await isRunning(page, 'first');
    await page.context().setOffline(true);
    page = await openAgain(page);
    await isRunning(page, 'first');
    await page.context().setOffline(false);

    await publish('damaged', (bytes) => bytes.subarray(0, bytes.length / 2));
    const failures: string[] = [];
    page.context().on('console', (message) => {
      if (message.text().includes('was not updated')) failures.push(message.text());
    });
    page = await openAgain(page);
    await expect.poll(() => failures).toHaveLength(1);
    await isRunning(page, 'first');
    await page.waitForTimeout(1000); // by then the launcher has asked for updates again
    expect(failures).toEqual([expect.stringContaining('damaged')]);

    await publish('mended');
    await isRunning(await openAgain(page), 'mended');
  });
});
