import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { BrowserContext, Frame, Locator, Page } from 'playwright-core';
import { afterAll, describe } from 'vitest';
import { serveLauncher } from '../../scripts/serve-launcher.mjs';
import { useClubHost, type ClubHost, type Login } from '../club/host.ts';
import { cameToRest } from '../setup/ion-browser.ts';
import { describeInChromium } from '../setup/chromium.ts';

const hasHost = existsSync('phone/platforms/browser');
if (!hasHost)
  console.warn('The hybrid host is not installed: tests on it are left out. `npm run phone` fetches it.');

/** For tests in the real hybrid host. Without it they are skipped, but never where a green run has to mean something. */
export const describeOnPhone = hasHost || process.env['CI'] === 'true' ? describeInChromium : describe.skip;

export const appName = 'CorvalleApp';

export interface LauncherHost extends ClubHost {
  origin: string;
  /** What the launcher's distribution server has, by address, and as "more settings" a script behind the launcher's own. */
  readonly served: Map<string, string | Uint8Array>;
  /** Opens the launcher on a phone of its own, or on one that has been there before. */
  open(context?: BrowserContext): Promise<Page>;
}

/** Starts the club and a launcher that belongs to it, on the real hybrid host in a browser. */
export async function useLauncher(): Promise<LauncherHost> {
  const served: LauncherHost['served'] = new Map();
  const built = 'phone/www';
  const changed = async (address: string): Promise<string | Uint8Array | undefined> => {
    const clubOrigin = new URL(club.address).origin;
    if (address === '/params.json') return JSON.stringify({ syncServerUrl: clubOrigin });
    if (address === '/js/config.js') {
      const text = await readFile(`${built}${address}`, 'utf8');
      return text.replace(/http[^"]+\/phone\//g, `${origin}/`) + (served.get('more settings') ?? '');
    }
    if (address === `/apps/${appName}/client/classes.js`) {
      const text = await readFile(`${built}${address}`, 'utf8');
      return text.replace(/"serverUrl":"[^"]+"/, `"serverUrl":"${clubOrigin}"`);
    }
    return served.get(address);
  };
  const { origin, server } = await serveLauncher(0, changed);
  afterAll(() => {
    server.closeAllConnections();
    server.close();
  });
  const club = useClubHost({ LAUNCHERS: origin });
  return Object.assign(club, {
    origin,
    served,
    async open(context?: BrowserContext) {
      const phone = context ?? (await club.browser.newContext(phoneOptions));
      const page = await phone.newPage();
      page.setDefaultTimeout(30_000);
      await page.goto(origin);
      return page;
    },
  });
}

/** A desktop browser: the launcher itself makes a phone of it. */
const phoneOptions = {
  viewport: { width: 390, height: 844 },
  locale: 'it-IT',
  timezoneId: 'Europe/Rome',
};

/** The app's frame, when its first screen stands. */
export async function appIn(page: Page): Promise<Frame> {
  const frame = await page.waitForSelector(`iframe#${appName}.effect-fadeIn`);
  return (await frame.contentFrame())!;
}

export const shown = (frame: Frame, text: string): Locator =>
  frame.getByText(text, { exact: true }).locator('visible=true').first();

/** A page is there before anybody sees it: what is typed into it then goes nowhere. */
async function settled(frame: Frame): Promise<void> {
  await cameToRest(frame as unknown as Page, 250);
  await frame.waitForFunction('!Client.mainFrame.isClickPrevented()');
}

/** Taps a text or an element of the app as soon as that counts. */
export async function press(frame: Frame, what: string | Locator): Promise<void> {
  const place = typeof what === 'string' ? shown(frame, what) : what;
  await place.scrollIntoViewIfNeeded(); // a tap on what still moves only stops it
  await settled(frame);
  await place.click();
}

export async function logIn(frame: Frame, { email, password }: Login): Promise<void> {
  await press(frame, 'Login');
  await shown(frame, 'Accedi').waitFor();
  await settled(frame);
  await frame.getByLabel('E-mail').fill(email);
  await frame.getByLabel('Password', { exact: true }).locator('visible=true').fill(password);
  await press(frame, 'Accedi');
  await press(frame, 'ACCETTO');
  await frame.locator('ion-tabs').waitFor();
}
