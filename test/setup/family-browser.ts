import type { Browser, BrowserContextOptions, Page } from 'playwright-core';

/** Opens a browser's page with the script of a widget family, and these style sheets. */
export async function openFamilyPage(
  browser: Browser,
  script: string,
  sheets: Promise<string>[],
  options?: BrowserContextOptions,
): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 400, height: 700 }, ...options });
  await page.setContent('<!doctype html>');
  await page.addScriptTag({ content: script });
  for (const content of await Promise.all(sheets)) await page.addStyleTag({ content });
  await page.addStyleTag({
    content: 'html, body, #app-ui { height: 100%; margin: 0 } #app-ui { position: relative }',
  });
  return page;
}
