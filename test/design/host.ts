import { mkdtemp, rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import type { Browser, BrowserContext, FrameLocator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, vi } from 'vitest';
import { startHost, type Host } from '../../src/host/host.ts';
import { readSettings } from '../../src/host/settings.ts';
import { buildAppProcess } from '../setup/app-process.ts';
import { launchChromium, tellPages } from '../setup/chromium.ts';

export interface TriedApp {
  address: string;
  /** Opens a page of the app's in a browser of its own. */
  open(address: string, init?: string): Promise<Page>;
}

/** Opens the recorder from the design page, and waits for the app in it. */
export async function openRecorder(design: Page, button: string): Promise<{ page: Page; app: FrameLocator }> {
  const opened = design.context().waitForEvent('page');
  await design.getByRole('button', { name: button }).click();
  const page = await opened;
  await hasStarted(page);
  return { page, app: page.frameLocator('#simulator-iframe') };
}
export const hasStarted = (page: Page): Promise<void> =>
  expect
    .poll(() =>
      page
        .frames()[1]
        ?.evaluate('Boolean(globalThis.Client?.mainFrame)')
        .catch(() => false),
    )
    .toBe(true);

/** Saves what was recorded, by which the recorder closes. */
export async function save(page: Page, description = ''): Promise<void> {
  await page.getByTitle('Stop').click();
  await page.getByLabel('Test description').fill(description);
  const closed = page.waitForEvent('close');
  const click = page.getByText('Save', { exact: true }).click();
  await Promise.all([closed, click.catch(() => {})]); // the page may be gone before the click has returned
}

/** Replays the recorded test, and gives what the recorder says in the end. */
export async function replay(design: Page): Promise<string> {
  const { page } = await openRecorder(design, 'Replay it');
  await page.getByText('Start test').click();
  const end = page.locator('#endReplayPopupResults');
  await end.waitFor();
  const text = await end.innerText();
  await page.close();
  return text;
}

/** Serves a small app for the test file, with all that a host brings along, and opens it in a browser. */
export function useTriedApp(settings: Record<string, string> = {}): TriedApp {
  const app = {} as TriedApp;
  let browser: Browser;
  let folder: string;
  let data: string;
  let host: Host;

  beforeAll(async () => {
    for (const output of ['log', 'error'] as const) vi.spyOn(console, output).mockImplementation(() => {});
    folder = await mkdtemp(path.resolve('node_modules/.tried-')); // below the packages, which the process needs
    data = await mkdtemp(path.join(os.tmpdir(), 'tried-'));
    host = await startHost(readSettings({ PORT: '0', DATA_DIR: data, ...settings }, folder), {
      script: await buildAppProcess(folder, 'test/design/app.ts'),
      www: path.resolve('dist/example/www'),
    });
    app.address = host.address;
    browser = await launchChromium();
  });
  afterEach(async (test) => {
    await tellPages(test);
    for (const context of browser.contexts()) await context.close();
  });
  afterAll(async () => {
    await browser?.close();
    await host?.stop();
    for (const one of [folder, data]) await rm(one, { recursive: true, force: true });
    vi.restoreAllMocks();
  });

  app.open = async (address, init) => {
    const context: BrowserContext = await browser.newContext({ viewport: { width: 1300, height: 800 } });
    const page = await context.newPage();
    if (init) await page.addInitScript(init);
    await page.goto(new URL(address, host.address).href);
    return page;
  };
  return app;
}
