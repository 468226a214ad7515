import type { Browser, Page } from 'playwright-core';
import { Queue } from '../../../shared/queue.ts';
import { findChromium } from './find-chromium.ts';

/** How long a browser without work stays. */
const idleTime = 60_000;
/** So many pages at once; each takes its share of the machine's memory. */
const lanes = Array.from({ length: 4 }, () => new Queue());
/** What a browser needs to know of this process's environment, which also holds keys and passwords. */
const known =
  /^(PATH|HOME|LANG|LC_\w+|TZ|TMPDIR|TEMP|TMP|XDG_\w+|FONTCONFIG_\w+|SystemRoot|USERPROFILE|LOCALAPPDATA)$/i;

let running: Promise<Browser> | undefined;
let pages = 0;
let started = 0;
let idle: NodeJS.Timeout | undefined;

async function start(): Promise<Browser> {
  const executablePath = findChromium();
  if (!executablePath)
    throw new Error('No Chromium was found to print with. Name one in the setting CHROMIUM.');
  // It takes half a second and 90 MB, which the app does not need to start.
  const { chromium } = await import('playwright-core');
  const env = Object.fromEntries(Object.entries(process.env).filter(([name]) => known.test(name)));
  const signals = { handleSIGINT: false, handleSIGTERM: false, handleSIGHUP: false };
  const launch = (chromiumSandbox: boolean): Promise<Browser> =>
    chromium.launch({ executablePath, chromiumSandbox, env: env as Record<string, string>, ...signals });
  // Root and some containers have no sandbox.
  const browser = await launch(process.getuid?.() !== 0).catch(() => launch(false));
  browser.on('disconnected', () => (running = undefined));
  return browser;
}

/** Runs work with a new page that runs no scripts. All such pages of the process share one browser. */
export function withPage<T>(work: (page: Page) => Promise<T>): Promise<T> {
  return lanes[started++ % lanes.length]!.run(async () => {
    clearTimeout(idle);
    pages++;
    try {
      running ??= start();
      const browser = await running;
      const context = await browser.newContext({ javaScriptEnabled: false, serviceWorkers: 'block' });
      try {
        return await work(await context.newPage());
      } finally {
        await context.close();
      }
    } catch (error) {
      if (!(await running?.catch(() => undefined))) running = undefined; // the next page tries anew
      throw error;
    } finally {
      if (!--pages) idle = setTimeout(() => void closeBrowser(), idleTime).unref();
    }
  });
}

export async function closeBrowser(): Promise<void> {
  const browser = await running?.catch(() => undefined);
  running = undefined;
  await browser?.close();
}
