import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { styleSheet } from '../../scripts/build/style-sheet.mjs';

/** Opens a browser's page with the script of a widget family, and these sheets below `src`. */
export async function openFamilyPage(
  browser: Browser,
  script: string,
  sheets: string[],
  options?: BrowserContextOptions,
): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 400, height: 700 }, ...options });
  await page.setContent('<!doctype html>');
  await page.addScriptTag({ content: script });
  for (const content of await Promise.all(sheets.map((file) => styleSheet(`src/${file}`, false))))
    await page.addStyleTag({ content });
  await page.addStyleTag({
    content: 'html, body, #app-ui { height: 100%; margin: 0 } #app-ui { position: relative }',
  });
  return page;
}
