import { mkdtemp, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startHost, type Host } from '../../src/host/host.ts';
import { readSettings } from '../../src/host/settings.ts';
import { buildAppProcess } from '../setup/app-process.ts';
import { describeInChromium, launchChromium } from '../setup/chromium.ts';
import { openLine } from '../setup/line.ts';

describeInChromium('browsers and a running host', () => {
  let browser: Browser;
  let folder: string;
  let host: Host;

  const start = async (port = '0'): Promise<void> => {
    host = await startHost(readSettings({ PORT: port, DATA_DIR: path.join(folder, 'data') }, folder), {
      script: path.join(folder, 'app.mjs'),
      www: path.resolve('dist/example/www'),
      patience: { sweep: 50 },
      database: {
        username: 'test',
        address: '',
        create: async () => {},
        stop: async () => {},
      },
    });
  };

  beforeAll(async () => {
    for (const output of ['log', 'error'] as const) vi.spyOn(console, output).mockImplementation(() => {});
    // Below the packages, or the process would not find them.
    folder = await mkdtemp(path.resolve('node_modules/.journey-'));
    await buildAppProcess(folder, 'test/both-sides/app.ts');
    await start();
    browser = await launchChromium();
  });
  afterAll(async () => {
    await browser?.close();
    await host?.stop();
    await rm(folder, { recursive: true, force: true });
    vi.restoreAllMocks();
  });

  /** Opens the address in a browser of its own. */
  const open = async (address: string): Promise<Page> => {
    const page = await (await browser.newContext()).newPage();
    page.on('dialog', (dialog) => void dialog.accept());
    await page.goto(address);
    return page;
  };
  const sees = (page: Page, text: string): Promise<void> => page.locator('span', { hasText: text }).waitFor();

  test('a form is still there after nine minutes away', async () => {
    const now = vi.spyOn(Date, 'now');
    const page = await open(new URL('/', host.address).href);
    await page.getByText('Anna').click();
    await sees(page, 'Hello, Anna');
    await page.locator('input').pressSequentially('anna@ex');
    await page.goto('about:blank');
    const back = Date.now() + 540_000;
    now.mockImplementation(() => back);
    await new Promise((swept) => setTimeout(swept, 200));
    await page.goBack();
    await sees(page, 'Hello, Anna');
    await expect.poll(() => page.locator('input').inputValue()).toBe('anna@ex');
    now.mockRestore();
  });

  test('what was typed while the line was dead is there when it comes back', async () => {
    const line = await openLine(Number(new URL(host.address).port));
    const page = await open(`http://localhost:${line.port}/`);
    await page.getByText('Anna').click();
    await sees(page, 'Hello, Anna');
    line.isDead = true;
    const diedAt = Date.now();
    await page.locator('input').fill('anna@example.org');
    await page.locator('input').blur();
    await page.waitForSelector('.app-offline-screen.visible');
    expect(Date.now() - diedAt).toBeLessThan(40_000); // 15 s, and what a busy machine takes
    line.isDead = false;
    await page.waitForSelector('.app-offline-screen', { state: 'detached' });
    await sees(page, 'Hello, Anna');
    await expect.poll(() => page.locator('input').inputValue()).toBe('anna@example.org');
    line.close();
  });

  test('a screen is shared, comes back after a reload and a lost connection, and starts anew with its process', async () => {
    const page = await open(new URL('/', host.address).href);
    await sees(page, 'Who are you?');
    await page.getByText('Share').click();
    const invitation = await page.getByText('ctoken=').innerText();
    const guest = await open(invitation);
    await sees(guest, 'Who are you?');

    await page.getByText('Anna').click();
    for (const one of [page, guest]) await sees(one, 'Hello, Anna');
    for (const one of [page, guest]) {
      await one.reload();
      await sees(one, 'Hello, Anna');
    }

    await page.evaluate(() => Object.assign(globalThis, { before: true }));
    await page.evaluate('Client.socket.io.engine.close()');
    await page.waitForFunction(() => !('before' in globalThis));
    await sees(page, 'Hello, Anna');

    process.kill(Number(await readFile(path.join(folder, 'pid'), 'utf8')), 'SIGKILL');
    await sees(page, 'Welcome back, Anna');
    await page.getByText('Anna', { exact: true }).click();
    await sees(page, 'Hello, Anna');

    await page.getByText('Leave').click();
    await sees(page, 'Welcome back, Anna');

    const { port } = new URL(host.address);
    await host.stop();
    await page.waitForSelector('.app-offline-screen.visible');
    await start(port);
    await sees(page, 'Welcome back, Anna');
  });
});
