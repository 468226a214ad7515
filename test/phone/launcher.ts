import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { BrowserContext, Frame, Page } from 'playwright-core';
import { afterAll, describe } from 'vitest';
import { serveLauncher } from '../../scripts/serve-launcher.mjs';
import { enter, press, shown, useClubHost, type ClubHost, type Login } from '../club/host.ts';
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
      const phone = context ?? (await club.newContext(phoneOptions));
      const page = await phone.newPage();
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

export async function logIn(frame: Frame, { email, password }: Login): Promise<void> {
  await press(shown(frame, 'Login'));
  await shown(frame, 'Accedi').waitFor();
  await enter(frame.getByLabel('E-mail').locator('visible=true'), email);
  await enter(frame.getByLabel('Password', { exact: true }).locator('visible=true'), password);
  await press(shown(frame, 'Accedi'));
  await press(shown(frame, 'ACCETTO'));
  await frame.locator('ion-tabs').waitFor();
}
