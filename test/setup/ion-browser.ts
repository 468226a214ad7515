import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { lookSheet } from '../../scripts/build/look-sheet.mjs';
import { styleSheet } from '../../scripts/build/style-sheet.mjs';
import { scriptOf } from './chromium.ts';
import { openFamilyPage } from './family-browser.ts';

const script = scriptOf('test/setup/ion-page.ts');

/** Opens a browser's page with the mobile family in one of its looks; `startIon` of the page starts a client there. */
export async function openIonPage(
  browser: Browser,
  look: 'ios' | 'md' = 'md',
  options?: BrowserContextOptions,
): Promise<Page> {
  const sheets = [styleSheet('src/client/base/base.css'), lookSheet(look)];
  return openFamilyPage(browser, await script, sheets, { hasTouch: true, ...options });
}
