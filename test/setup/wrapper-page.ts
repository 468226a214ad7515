import { existsSync } from 'node:fs';
import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { loader, pageScript } from '../../scripts/build/page-scripts.mjs';
import { styleSheet } from '../../scripts/build/style-sheet.mjs';

/** What every page begins with, made as the build makes it. */
const base = (async () => {
  const date = await pageScript(['npm/moment'], { first: loader, run: false });
  const client = await pageScript(['../test/setup/client-page'], { given: date.packed });
  const jquery = await pageScript(['entries/objects/wrappers/jquery'], { given: client.packed });
  return { text: date.text + client.text + jquery.text, packed: jquery.packed };
})();

/** Opens a browser's page with the client of a test and these widgets over libraries, named as their scripts are. */
export async function openWrapperPage(
  browser: Browser,
  names: string[],
  options?: BrowserContextOptions,
): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 400, height: 600 }, hasTouch: true, ...options });
  await page.route('http://club.test/', (route) => route.fulfill({ contentType: 'text/html', body: '' }));
  await page.goto('http://club.test/');
  const { text, packed } = await base;
  const scripts = names.map((name) => pageScript([`entries/objects/wrappers/${name}`], { given: packed }));
  for (const content of [text, ...(await Promise.all(scripts)).map((script) => script.text)]) {
    await page.addScriptTag({ content });
  }
  const sheets = names.map((name) => `src/client/wrappers/${name}.css`).filter(existsSync);
  await page.addStyleTag({ content: '#app-ui { position: relative; height: 100%; overflow: hidden }' });
  for (const sheet of sheets) await page.addStyleTag({ content: await styleSheet(sheet, false) });
  return page;
}
