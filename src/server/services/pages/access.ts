import type { Page, Route } from 'playwright-core';
import type { NodeDriver } from '../../fs/node/node-driver.ts';

/**
 * What a page that the server shows itself may load. Its text may come from members, so it reaches nothing but the app's
 * published files, or the site that the caller names.
 */

/** A site that exists for such pages only: the app's root folder. */
const ownSite = 'http://app.invalid';
/** How long a page may take to load. */
export const patience = 30_000;

export const isWebAddress = (address: string): boolean => /^https?:\/\//i.test(address);

/** Shows an HTML text as if it came from its base. */
export async function showText(
  page: Page,
  files: NodeDriver,
  html: string,
  base: string | undefined,
): Promise<void> {
  const address = siteOf(files, base);
  let isServed = false;
  await page.route('**/*', (route) => {
    if (isServed) return answer(files, new URL(address).origin, route).catch(() => route.abort());
    isServed = true;
    return route.fulfill({ contentType: 'text/html; charset=utf-8', body: html });
  });
  await page.goto(address, { timeout: patience });
}

/** Where the page seems to lie. */
function siteOf({ appRoot }: NodeDriver, base: string | undefined): string {
  if (!base) return `${ownSite}/`;
  const root = `file://${appRoot}/`;
  if (base.startsWith(root)) return `${ownSite}/${base.slice(root.length)}`;
  if (!isWebAddress(base)) throw new Error('The base of a printed page must be an http or https address');
  return base;
}

/** Answers what the page asks for besides itself. */
async function answer(files: NodeDriver, site: string, route: Route): Promise<void> {
  const { origin, pathname } = new URL(route.request().url());
  if (origin !== site) return route.abort('accessdenied');
  if (site === ownSite) {
    const place = placeOf(files, decodeURIComponent(pathname));
    return place ? route.fulfill({ path: place }) : route.abort('accessdenied');
  }
  // A redirect would lead to places that are not asked about here.
  const response = await route.fetch({ maxRedirects: 0, timeout: patience });
  return response.status() < 300 ? route.fulfill({ response }) : route.abort();
}

/** A published file of the app. Without a kind of its own, a path never leads to the private ones. */
function placeOf(files: NodeDriver, pathname: string): string | undefined {
  const [, folder, path] = /^\/(files|resources)\/(.+)/.exec(pathname) ?? [];
  if (!path) return undefined;
  return folder === 'files' ? files.checkPath(false, { path }) : files.checkPath(false, { path }, 'resource');
}
