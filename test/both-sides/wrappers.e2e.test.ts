import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { describeInChromium } from '../setup/chromium.ts';
import { takesPresses } from '../setup/gestures.ts';
import type {} from '../setup/client-page.ts';
import { useApp } from './use-app.ts';

describeInChromium('an app of widgets over libraries', () => {
  const app = useApp('wrappers', 'Desk', { viewport: { width: 800, height: 1200 }, hasTouch: true });
  let page: Page;
  beforeAll(() => void ({ page } = app));

  const said = (text: string): Promise<void> => page.getByText(text, { exact: true }).waitFor();
  const press = async (text: string): Promise<void> => {
    await takesPresses(page);
    await page.getByText(text, { exact: true }).click();
  };

  test('a signature is still there when the phone has turned', async () => {
    const { x, y } = (await page.locator('canvas').boundingBox())!;
    await press('Firmato?');
    await said('Manca la firma');
    await page.mouse.move(x + 500, y + 20);
    await page.mouse.down();
    await page.mouse.move(x + 700, y + 60, { steps: 5 });
    await page.mouse.up();
    const inked = (): Promise<number> =>
      page.locator('canvas').evaluate((canvas: HTMLCanvasElement) => {
        const { width, height } = canvas;
        const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height);
        return data.filter((value) => value > 200).length;
      });
    const before = await inked();
    expect(before).toBeGreaterThan(0);
    await page.setViewportSize({ width: 400, height: 1200 });
    await expect.poll(inked).toBeLessThan(before); // there is less room
    expect(await inked()).toBeGreaterThan(0);
    await press('Firmato?');
    await said('Firmato');
    await page.setViewportSize({ width: 800, height: 1200 });
    await expect.poll(inked).toBeGreaterThan(before * 0.9); // it is as large as it was
  });

  test('a row gets the time that was picked on the clock, and keeps a colour and a slide that only show', async () => {
    await page.getByRole('switch').click();
    const clock = page.locator('input').first();
    expect(await clock.inputValue()).toBe('08:15');
    await clock.click();
    await page.click('.clockpicker-hours .clockpicker-tick:text-is("21")');
    await page.click('.clockpicker-minutes .clockpicker-tick:text-is("40")');
    await said('Alle 21:40 in teal, true, 1');
  });

  test('one tap on a carousel is no double tap', async () => {
    await takesPresses(page);
    await page.getByText('Due').tap();
    await said('1 tocchi');
    await page.waitForTimeout(300);
    await said('1 tocchi');
  });

  test('events that are dragged on a slow line stay where they were put', async () => {
    await page.evaluate(() => {
      const { mainFrame } = Client;
      const take = mainFrame.processRequest.bind(mainFrame);
      mainFrame.processRequest = (commands) => void setTimeout(() => take(commands), 500);
    });
    /** Looked up within one turn of the page, which draws events anew. */
    const placeOf = (title: string): Promise<{ x: number; y: number; width: number }> =>
      page.evaluate((text) => {
        const events = [...document.querySelectorAll('.fc-event:not(.fc-helper)')];
        const { x, y, width } = events
          .find(({ textContent }) => textContent!.includes(text))!
          .getBoundingClientRect();
        return { x, y, width };
      }, title);
    /** To the next day, with a rest on the way. */
    const drag = async (title: string, rest: number): Promise<void> => {
      const { x, y, width } = await placeOf(title);
      await page.mouse.move(x + width / 2, y + 5);
      await page.mouse.down();
      await page.mouse.move(x + width, y + 5, { steps: 5 });
      await page.waitForTimeout(rest);
      await page.mouse.move(x + width * 1.5, y + 5, { steps: 5 });
      await page.mouse.up();
    };
    await drag('Lago', 0);
    await drag('Bosco', 700); // meanwhile the answer to the first one comes
    await drag('Bosco', 0);
    const places = new Set<number>();
    for (let i = 0; i < 10; i++) {
      places.add((await placeOf('Bosco')).x);
      await page.waitForTimeout(100);
    }
    expect(places.size).toBe(1);
    await press('Quando?');
    await said('Lago 6, Bosco 7');
  });
});
