import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { styleSheet } from '../../scripts/build/style-sheet.mjs';
import { scriptOf } from './chromium.ts';
import { openFamilyPage } from './family-browser.ts';

const script = scriptOf('test/setup/md-page.ts');
const sheets = ['src/client/base/base.css', 'src/client/md/family.css'];

/** Opens a browser's page with the client and the material family. */
export const openMdPage = async (browser: Browser, options?: BrowserContextOptions): Promise<Page> =>
  openFamilyPage(
    browser,
    await script,
    sheets.map((file) => styleSheet(file)),
    options,
  );
