import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { scriptOf } from './chromium.ts';
import { openFamilyPage } from './family-browser.ts';

const script = scriptOf('test/setup/md-page.ts');

/** Opens a browser's page with the client and the material family. */
export const openMdPage = async (browser: Browser, options?: BrowserContextOptions): Promise<Page> =>
  openFamilyPage(browser, await script, ['client/base/base.css', 'client/md/family.css'], options);
