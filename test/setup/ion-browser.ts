import { readFile } from 'node:fs/promises';
import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { scriptOf } from './chromium.ts';

const script = scriptOf('test/setup/ion-page.ts');
const sheet = (file: string): Promise<string> => readFile(`src/${file}`, 'utf8');

/** Opens a browser's page with the mobile family in one of its looks; `startIon` of the page starts a client there. */
export async function openIonPage(
  browser: Browser,
  look: 'ios' | 'md' = 'md',
  options?: BrowserContextOptions,
): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 400, height: 700 }, hasTouch: true, ...options });
  await page.addScriptTag({ content: await script });
  const sheets = [`assets/mobile-kit/${look}.css`, 'client/base/base.css', 'client/ion/family.css'];
  for (const content of await Promise.all(sheets.map(sheet))) await page.addStyleTag({ content });
  await page.addStyleTag({ content: '#app-ui { position: relative; height: 100%; overflow: hidden }' });
  return page;
}

/** Moves one finger over the page, from the first place to the last, a step each `pause` milliseconds. */
export async function swipe(page: Page, places: [x: number, y: number][], pause = 0): Promise<void> {
  const session = await page.context().newCDPSession(page);
  for (const [at, [x, y]] of places.entries()) {
    const type = at ? 'touchMove' : 'touchStart';
    await session.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x, y }] });
    if (pause) await page.waitForTimeout(pause);
  }
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await session.detach();
}
