import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { describeInChromium } from '../setup/chromium.ts';
import { useApp } from './use-app.ts';

describeInChromium('an app of the material family', () => {
  const view = { timezoneId: 'Europe/Rome', viewport: { width: 500, height: 700 } };
  const app = useApp('material', 'Settings', view);
  let page: Page;
  beforeAll(() => void ({ page } = app));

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

  test('a dialog that was left by a key opens again', async () => {
    for (let time = 1; time <= 2; time++) {
      await press('Help');
      await said('One way is enough');
      await page.keyboard.press('Escape');
      await page.getByText('One way is enough').waitFor({ state: 'hidden' });
    }
  });

  test('leaves nothing in the page', async () => {
    await press('Leave');
    await page.waitForFunction(() => !document.querySelector('#app-ui')!.childNodes.length);
    expect(app.faults).toEqual([]);
  });
});
