import type { Server } from 'node:http';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../setup/chromium.ts';
import { startSite } from './site.ts';

describeInChromium('an app of the material family', () => {
  let site: Server;
  let browser: Browser;
  let page: Page;
  const faults: string[] = [];

  beforeAll(async () => {
    const started = await startSite('material', 'Settings');
    site = started.site;
    browser = await launchChromium();
    page = await browser.newPage({ timezoneId: 'Europe/Rome', viewport: { width: 500, height: 700 } });
    page.on('pageerror', ({ message }) => void faults.push(message));
    page.on('console', (line) => line.type() === 'error' && void faults.push(line.text()));
    await page.goto(`${started.origin}/www/offline.html`);
  });
  afterAll(async () => {
    await browser?.close();
    site?.close();
  });

  const press = (text: string): Promise<void> => page.getByText(text, { exact: true }).click();
  const said = (text: string): Promise<void> => page.getByText(text, { exact: true }).waitFor();

  test('of a group of radio buttons one is on, also for the screen', async () => {
    for (const way of ['Phone', 'Post', 'Mail']) {
      await press(way);
      await said(`By ${way}`);
    }
  });

  test('a date with a time and a switch, as they are stored', async () => {
    const start = page.getByLabel('Start');
    await expect.poll(() => start.inputValue()).toBe('2012-05-03T10:30');
    await start.fill('2012-05-04T09:15');
    await press('Open');
    await press('Save');
    await said('Saved 2012-05-04T07:15:00.000Z, true');
    expect(await start.inputValue()).toBe('2012-05-04T09:15');
  });

  test('a table without a head has boxes to tick', async () => {
    await page.locator('tr', { hasText: 'Gravel' }).locator('label').click();
    expect(await page.locator('tr.is-selected').allInnerTexts()).toEqual([expect.stringContaining('Gravel')]);
  });

  test('leaves nothing in the page', async () => {
    await press('Leave');
    await page.waitForFunction(() => !document.querySelector('#app-ui')!.childNodes.length);
    expect(faults).toEqual([]);
  });
});
