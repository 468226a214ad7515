import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { styleSheet } from '../../scripts/build/style-sheet.mjs';
import { scriptOf } from './chromium.ts';

const script = scriptOf('test/setup/md-page.ts');

/** Opens a browser's page with the client and the material family. */
export async function openMdPage(browser: Browser, options?: BrowserContextOptions): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 400, height: 700 }, ...options });
  await page.setContent('<!doctype html>');
  await page.addScriptTag({ content: await script });
  for (const file of ['client/base/base.css', 'client/md/family.css']) {
    await page.addStyleTag({ content: await styleSheet(`src/${file}`, false) });
  }
  await page.addStyleTag({
    content: 'html, body, #app-ui { height: 100%; margin: 0 } #app-ui { position: relative }',
  });
  return page;
}
