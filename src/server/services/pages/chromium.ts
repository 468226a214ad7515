import type { Browser, Page } from 'playwright-core';
import { Lanes } from '../../../shared/queue.ts';
import { programEnvironment } from '../environment.ts';
import { findChromium } from './find-chromium.ts';

/** How long a browser without work stays. */
const idleTime = 60_000;
/**
 * So many pages at once; each takes its share of the machine's memory. Those with scripts come from the web and may take
 * long: texts have lanes of their own.
 */
const lanes = { web: new Lanes(4), texts: new Lanes(4) };
let running: Promise<Browser> | undefined;
let pages = 0;
let idle: NodeJS.Timeout | undefined;

async function start(): Promise<Browser> {
  const executablePath = findChromium();
  if (!executablePath)
    throw new Error('No Chromium was found to show pages with. Name one in the setting CHROMIUM.');
  // It takes half a second and 90 MB, which the app does not need to start.
  const { chromium } = await import('playwright-core');
  const env = programEnvironment();
  const signals = { handleSIGINT: false, handleSIGTERM: false, handleSIGHUP: false };
  const launch = (chromiumSandbox: boolean): Promise<Browser> =>
    chromium.launch({ executablePath, chromiumSandbox, env, ...signals });
  // Root and some containers have no sandbox.
  const browser = await launch(process.getuid?.() !== 0).catch(() => launch(false));
  browser.on('disconnected', () => (running = undefined));
  return browser;
}

export interface PageChoice {
  scripts?: boolean;
  /** Milliseconds after which the work is given up: a page with scripts may keep its browser busy for ever. */
  limit?: number;
}

/** Runs work with a new page, which runs no scripts unless they are asked for. All pages of the process share one browser. */
export function withPage<T>(
  work: (page: Page) => Promise<T>,
  { scripts, limit }: PageChoice = {},
): Promise<T> {
  return lanes[scripts ? 'web' : 'texts'].run(() =>
    withBrowser(async (browser) => {
      const context = await browser.newContext({
        javaScriptEnabled: Boolean(scripts),
        serviceWorkers: 'block',
      });
      try {
        const outcome = context.newPage().then(work);
        return await (limit ? inTime(outcome, limit) : outcome);
      } finally {
        await context.close();
      }
    }),
  );
}

/** Runs work with the browser, and starts it when there is none. */
export async function withBrowser<T>(work: (browser: Browser) => T | Promise<T>): Promise<T> {
  clearTimeout(idle);
  pages++;
  try {
    running ??= start();
    return await work(await running);
  } catch (error) {
    if (!(await running?.catch(() => undefined))) running = undefined; // the next page tries anew
    throw error;
  } finally {
    if (!--pages) idle = setTimeout(() => void closeBrowser(), idleTime).unref();
  }
}

async function inTime<T>(outcome: Promise<T>, limit: number): Promise<T> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(
      () => reject(new Error(`The page was not ready within ${limit / 1000} seconds`)),
      limit,
    );
  });
  try {
    return await Promise.race([outcome, late]);
  } finally {
    clearTimeout(timer);
  }
}

export async function closeBrowser(): Promise<void> {
  const browser = await running?.catch(() => undefined);
  running = undefined;
  await browser?.close();
}
