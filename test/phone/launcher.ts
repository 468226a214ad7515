import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { strToU8, unzipSync, zipSync } from 'fflate';
import type { BrowserContext, Frame, Page } from 'playwright-core';
import { afterAll, describe, expect } from 'vitest';
import { serveLauncher } from '../../scripts/serve-launcher.mjs';
import { describeInChromium } from '../setup/chromium.ts';
import { useHost, type RunningHost } from '../setup/host.ts';

const hasHost = existsSync('phone/platforms/browser');
if (!hasHost)
  console.warn('The hybrid host is not installed: tests on it are left out. `npm run phone` fetches it.');

/** For tests in the real hybrid host. Without it they are skipped, but never where a green run has to mean something. */
export const describeOnPhone = hasHost || process.env['CI'] === 'true' ? describeInChromium : describe.skip;

/** An app that the build has put into a launcher. */
interface Shipped {
  /** The name under which the launcher keeps it. */
  name: string;
  /** Where it was built. */
  built: string;
  launcher: string;
}
const example: Shipped = { name: 'Books', built: 'dist/example', launcher: 'dist/example/launcher' };

export interface Launcher {
  origin: string;
  /** What the launcher's distribution server has, by address, and as "more settings" a script behind the launcher's own. */
  readonly served: Map<string, string | Uint8Array>;
  /** Opens the launcher on a phone of its own, or on one that has been there before. */
  open(context?: BrowserContext): Promise<Page>;
  /** The app's frame, when its first screen stands. */
  appIn(page: Page): Promise<Frame>;
  /** Distributes another build; its start page bears the build's name. */
  publish: (name: string, spoil?: (bytes: Uint8Array) => Uint8Array) => Promise<void>;
  isRunning: (page: Page, name: string | undefined) => Promise<void>;
  /** Somebody closes the launcher and opens it again. */
  openAgain: (page: Page) => Promise<Page>;
}

/** Starts an app's host and a launcher that belongs to it, on the real hybrid host in a browser. */
export async function useLauncher<H extends RunningHost = RunningHost>(
  { name: appName, built, launcher } = example,
  start = useHost as (built: string, settings: Record<string, string>) => H,
): Promise<H & Launcher> {
  const served: Launcher['served'] = new Map();
  const changed = async (address: string): Promise<string | Uint8Array | undefined> => {
    const home = new URL(host.address).origin;
    if (address === '/params.json') return JSON.stringify({ syncServerUrl: home });
    if (address === '/js/config.js') {
      const text = await readFile(`${launcher}${address}`, 'utf8');
      return text.replace(/http[^"]+\/phone\//g, `${origin}/`) + (served.get('more settings') ?? '');
    }
    if (address === `/apps/${appName}/client/classes.js`) {
      const text = await readFile(`${launcher}${address}`, 'utf8');
      return text.replace(/"serverUrl":"[^"]+"/, `"serverUrl":"${home}"`);
    }
    return served.get(address);
  };
  const { origin, server } = await serveLauncher(0, changed, { launcher, browser: `${built}/phone` });
  afterAll(() => {
    server.closeAllConnections();
    server.close();
  });
  const host = start(built, { LAUNCHERS: origin });
  const appIn: Launcher['appIn'] = async (page) => {
    const frame = await page.waitForSelector(`iframe#${appName}.effect-fadeIn`);
    return (await frame.contentFrame())!;
  };
  return Object.assign(host, {
    origin,
    served,
    appIn,
    async open(context?: BrowserContext) {
      const phone = context ?? (await host.newContext(phoneOptions));
      const page = await phone.newPage();
      await page.goto(origin);
      return page;
    },
    async publish(name: string, spoil = (bytes: Uint8Array): Uint8Array => bytes) {
      const files = unzipSync(await readFile(`${built}/www/phone/${appName}.zip`));
      const page = new TextDecoder().decode(files['client/offlineLocal.html']);
      files['client/offlineLocal.html'] = strToU8(page.replace('<body>', `<body data-build="${name}">`));
      served.set(`/${appName}.zip`, spoil(zipSync(files, { level: 1 })));
      const url = `${origin}/${appName}.zip`;
      served.set('/update.json', JSON.stringify({ name: appName, url, version: 'Test', buildDate: name }));
    },
    isRunning: (page: Page, name: string | undefined) =>
      expect.poll(async () => (await appIn(page)).evaluate(() => document.body.dataset['build'])).toBe(name),
    async openAgain(page: Page) {
      const next = await page.context().newPage();
      await page.close();
      await next.goto(origin);
      return next;
    },
  });
}

/** A desktop browser: the launcher itself makes a phone of it. */
const phoneOptions = {
  viewport: { width: 390, height: 844 },
  locale: 'it-IT',
  timezoneId: 'Europe/Rome',
};
