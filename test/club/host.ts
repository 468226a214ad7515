import { spawn, type ChildProcess } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Browser, BrowserContext, BrowserContextOptions, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll } from 'vitest';
import { launchChromium } from '../setup/chromium.ts';

export interface Login {
  email: string;
  password: string;
}

export interface ClubHost {
  /** Where the app opens. */
  address: string;
  staff: Login;
  member: Login;
  browser: Browser;
  /** Opens the app in a browser of its own, or in one that has been there before. */
  visit(context?: BrowserContext | BrowserContextOptions): Promise<Page>;
}

const phone: BrowserContextOptions = {
  viewport: { width: 390, height: 844 },
  hasTouch: true,
  isMobile: true,
  locale: 'it-IT',
  timezoneId: 'Europe/Rome',
};

/** Starts the built host for the test file, with the small club in an embedded database, and a browser. */
export function useClubHost(): ClubHost {
  const club = {} as ClubHost;
  // As root, the database server runs under another user, who has to get there.
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'club-host-'));
  fs.chmodSync(folder, 0o755);
  let host: ChildProcess;

  beforeAll(async () => {
    const environment = { ...process.env, PORT: '0', DATA_DIR: folder, SETTINGS: '', DATABASE_URL: '' };
    host = spawn(process.execPath, ['dist/host.mjs'], { env: environment });
    const said = await new Promise<string>((done, fail) => {
      let text = '';
      const read = (part: Buffer): void => {
        text += part.toString();
        if (text.includes('The app is ready')) done(text);
      };
      host.stdout!.on('data', read);
      host.stderr!.on('data', read);
      host.on('exit', () => fail(new Error(`The host has ended: ${text}`)));
    });
    club.address = /ready: (\S+)/.exec(said)![1]!;
    const logins = [...said.matchAll(/^ {2}(\S+@\S+) {2}(\S+)$/gm)].map(([, email, password]) => ({
      email: email!,
      password: password!,
    }));
    [club.staff, club.member] = logins as [Login, Login];
    club.browser = await launchChromium();
  }, 60_000);

  // Pages behind others are slow.
  afterEach(async () => {
    for (const context of club.browser.contexts()) await context.close();
  });
  afterAll(async () => {
    await club.browser?.close();
    const ended = new Promise((done) => host.on('exit', done));
    host.kill('SIGTERM');
    await ended;
    fs.rmSync(folder, { recursive: true, force: true });
  });

  club.visit = async (context = phone) => {
    const where = 'newPage' in context ? context : await club.browser.newContext(context);
    const page = await where.newPage();
    page.setDefaultTimeout(8000); // so that a test says for what it has waited
    await page.goto(club.address);
    return page;
  };
  return club;
}

/** Waits until a page has come to rest: nothing can be pressed while it moves. */
export const settled = (page: Page): Promise<void> => page.waitForTimeout(700);

/** Accepts the notice on personal data. Its button lies below the text, and a page that still scrolls takes no taps. */
export async function acceptNotice(page: Page): Promise<void> {
  const button = page.getByText('ACCETTO');
  await button.scrollIntoViewIfNeeded();
  await settled(page);
  await button.click();
}

/** Logs in from the intro screen, accepts the notice on personal data when it comes, and waits for Home. */
export async function logIn(page: Page, { email, password }: Login): Promise<void> {
  await page.addLocatorHandler(page.getByText('ACCETTO'), () => acceptNotice(page));
  await page.getByText('Login', { exact: true }).click();
  await settled(page);
  await page.getByLabel('E-mail').fill(email);
  await page.getByLabel('Password', { exact: true }).fill(password);
  await page.getByText('Accedi').click();
  await page.locator('ion-tabs').waitFor();
}
