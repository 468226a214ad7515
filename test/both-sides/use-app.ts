import type { Server } from 'node:http';
import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { afterAll, beforeAll } from 'vitest';
import { launchChromium } from '../setup/chromium.ts';
import { startSite } from './site.ts';

interface OpenedApp {
  page: Page;
  /** What the page has complained of. */
  readonly faults: string[];
}

/** Opens the page of a test's own app, in which both sides run, for the test file. */
export function useApp(app: string, screen: string, context?: BrowserContextOptions): OpenedApp {
  const opened = { faults: [] } as unknown as OpenedApp;
  let site: Server | undefined;
  let browser: Browser | undefined;

  beforeAll(async () => {
    const started = await startSite(app, screen);
    site = started.site;
    browser = await launchChromium();
    const page = (opened.page = await browser.newPage(context));
    page.on('pageerror', ({ message }) => void opened.faults.push(message));
    page.on('console', (line) => line.type() === 'error' && void opened.faults.push(line.text()));
    await page.goto(`${started.origin}/www/offline.html`);
  });
  afterAll(async () => {
    await browser?.close();
    site?.close();
  });
  return opened;
}
