import fs from 'node:fs/promises';
import type { Route } from 'playwright-core';
import { generateUID36 } from '../../../shared/ids.ts';
import type { Session } from '../../core/session/session.ts';
import type { PdfOptions } from '../../device/cloud.ts';
import type { File } from '../../fs/file.ts';
import { NodeDriver } from '../../fs/node/node-driver.ts';
import { withPage } from './chromium.ts';

/**
 * Prints pages to PDF. Their text may come from members, so a page reaches nothing but the app's published files, or the
 * site that the caller names, and runs no scripts.
 */

/** A site that exists for the printed page only: the app's root folder. */
const ownSite = 'http://app.invalid';
/** How long a page may take to load. */
const patience = 30_000;

const isWebAddress = (address: string): boolean => /^https?:\/\//i.test(address);

export async function printData(app: Session, html: string, options: PdfOptions): Promise<File | string> {
  const files: unknown = app.fs;
  if (!(files instanceof NodeDriver)) throw new Error('Printing needs the files of a server process');
  if (options.type === 'base64') return (await print(files, html, options)).toString('base64');
  const file = files.file(options.filename || `${generateUID36()}.pdf`);
  const place = files.checkPath(true, file);
  if (!place) throw new Error('File name is invalid');
  await fs.writeFile(place, await print(files, html, options));
  return file;
}

/** Fetches a page and prints it. Its own site serves its pictures and styles. */
export async function printURL(app: Session, url: string, options: PdfOptions): Promise<File | string> {
  if (!isWebAddress(url)) throw new Error(`Only pages with an http or https address are printed, not ${url}`);
  const { error, status, body } = await (app.fs as unknown as NodeDriver).perform(
    'httpRequest',
    { url },
    'GET',
    options.requestOptions ?? {},
  );
  if (error) throw error;
  if (status !== 200) throw new Error(`the request failed with code ${status}`);
  return printData(app, String(body), { ...options, base: options.base || new URL(url).origin });
}

function print(files: NodeDriver, html: string, options: PdfOptions): Promise<Buffer> {
  const base = siteOf(files, options.base);
  return withPage(async (page) => {
    let isServed = false;
    await page.route('**/*', (route) => {
      if (isServed) return answer(files, new URL(base).origin, route).catch(() => route.abort());
      isServed = true;
      return route.fulfill({ contentType: 'text/html; charset=utf-8', body: html });
    });
    await page.goto(base, { timeout: patience });
    return page.pdf({
      format: options.documentSize || 'A4',
      landscape: options.orientation === 'landscape',
      printBackground: true,
    });
  });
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
