import fs from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';
import type { Browser, Page } from 'playwright-core';
import type { Resumer, Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../core/namespace.ts';
import { provide } from '../../core/services.ts';
import type { Session } from '../../core/session/session.ts';
import { File } from '../../fs/file.ts';
import type { NodeDriver } from '../../fs/node/node-driver.ts';
import { replaceFile } from '../../fs/node/replace-file.ts';
import { recode } from '../images/tool.ts';
import { start } from '../operations.ts';
import { needPlace } from '../places.ts';
import { isWebAddress, patience, showText } from './access.ts';
import { withBrowser, withPage } from './chromium.ts';

/** How long the work with a page may take in all, besides the time that its scripts get. */
const workTime = 2 * patience;

/** How opening an address went. */
export type OpenStatus = 'success' | 'fail';

/** Gets the result, and behind it how the address was opened; or nothing and an error. */
type Rendered<T> = (result?: T | null, statusOrError?: unknown) => void;

export interface RenderOptions {
  fileType?: 'pdf' | 'jpeg' | 'png' | 'gif';
  /** Of a JPEG, from 0 to 100. */
  quality?: string | number;
  /** Seconds that an address gets for its scripts. */
  delay?: number;
  /** The paper of a PDF. What is named here takes the place of the whole default. */
  layout?: Record<string, unknown>;
}

const defaults = {
  fileType: 'pdf',
  quality: '80',
  delay: 0,
  layout: {
    format: 'A4',
    orientation: 'portrait',
    margin: { top: '1cm', left: '1cm', right: '1cm', bottom: '1cm' },
  },
};

/** Loads pages without a window, reads them, and renders them into PDFs and pictures. A browser starts on first use. */
export class PhantomJS {
  declare readonly app: Session;

  constructor(app: Session) {
    Object.defineProperty(this, 'app', { value: app });
  }

  /** Makes sure that the browser runs, and gives it. */
  init(done?: Resumer<Browser>): Waiting<Browser> {
    return start(this, () => withBrowser((browser) => browser), done);
  }

  /** Reads a page after its scripts have run. */
  getHTML(url: string, options?: { delay?: number } | null, done?: Rendered<string>): Waiting<string> {
    if (typeof url !== 'string') throw 'Url not valid';
    const delay = secondsOf(options?.delay);
    return this.answer(
      () =>
        withWebPage(delay, async (page) => {
          const [opened, status] = await open(page, url, delay);
          return [`<html>${await opened.locator('html').first().innerHTML()}</html>`, status];
        }),
      done,
    );
  }

  /** Renders an address, an HTML text or a file with one. Texts and files run no scripts, and reach the app's published files only. */
  render(
    argument: File | string,
    outputFile: File,
    options?: RenderOptions | null,
    done?: Rendered<File>,
  ): Waiting<File> {
    if (!(outputFile instanceof File)) throw 'No output file specified';
    const settings = withDefaults(options ?? {});
    const { delay } = settings;
    const write = async (page: Page): Promise<void> => {
      const place = needPlace(outputFile, 'write');
      const content = await contentOf(page, settings);
      await replaceFile(place, (beside) => fs.writeFile(beside, content));
    };
    return this.answer(async () => {
      const html = argument instanceof File ? await textOf(argument) : argument;
      if (typeof html !== 'string') throw new Error('Argument is not html nor a url');
      needPlace(outputFile, 'write');
      if (argument instanceof File || html.includes('<')) {
        const files = this.app.fs as unknown as NodeDriver;
        const show = (page: Page): Promise<void> => showText(page, files, html, undefined);
        await withPage((page) => show(page).then(() => write(page)), { limit: workTime });
        return [outputFile];
      }
      return withWebPage(delay, async (page) => {
        const [opened, status] = await open(page, html, delay);
        await write(opened);
        return [outputFile, status];
      });
    }, done);
  }

  private answer<T>(work: () => Promise<[result: T, status?: OpenStatus]>, done?: Rendered<T>): Waiting<T> {
    if (!done) return start(this, async () => (await work())[0]);
    const told: Resumer<[T, OpenStatus?]> = (outcome, error) => {
      if (outcome) done(...outcome);
      else done(null, error);
    };
    return start(this, work, told) as Waiting<never>;
  }
}
publish('PhantomJS', PhantomJS);
provide('pageRenderer', (session) => new PhantomJS(session));

const secondsOf = (delay: unknown): number => (typeof delay === 'number' && delay > 0 ? delay : 0);

function withDefaults({ fileType, quality, delay, layout }: RenderOptions): typeof defaults {
  return {
    fileType: fileType && ['pdf', 'jpeg', 'png', 'gif'].includes(fileType) ? fileType : defaults.fileType,
    quality: Number.isNaN(parseInt(String(quality), 10)) ? defaults.quality : (quality as string),
    delay: secondsOf(delay),
    layout: { ...defaults.layout, ...(typeof layout === 'object' ? layout : {}) },
  };
}

const textOf = (file: File): Promise<string> => file.fs.perform('readAll', file) as Promise<string>;

const withWebPage = <T>(delay: number, work: (page: Page) => Promise<T>): Promise<T> =>
  withPage(work, { scripts: true, limit: workTime + delay * 1000 });

/** Opens an address. What came in time is the page; it is empty when nothing came. */
async function open(page: Page, url: string, delay: number): Promise<[Page, OpenStatus]> {
  // Others would show the server's own files.
  if (!isWebAddress(url)) throw new Error(`Only pages with an http or https address are opened, not ${url}`);
  try {
    await page.goto(url, { timeout: patience });
  } catch (error) {
    // A page that still waits for its address can't be read, and the browser's own one about a failure is nobody's.
    const hasBegun = (error as Error).name === 'TimeoutError' && page.url() !== 'about:blank';
    return [hasBegun ? page : await page.context().newPage(), 'fail'];
  } finally {
    await pause(delay * 1000);
  }
  return [page, 'success'];
}

async function contentOf(page: Page, { fileType, quality, layout }: typeof defaults): Promise<Buffer> {
  if (fileType === 'pdf') {
    const { orientation, ...paper } = layout;
    const landscape = orientation === 'landscape';
    // A path among the caller's settings would write a file of its own.
    const { path: _, ...safe } = paper as typeof paper & { path?: string };
    return page.pdf({ ...safe, landscape, printBackground: true });
  }
  const fullPage = true;
  if (fileType === 'jpeg') {
    const best = Math.min(100, Math.max(0, parseInt(quality, 10)));
    return page.screenshot({ fullPage, type: 'jpeg', quality: best });
  }
  const picture = await page.screenshot({ fullPage, type: 'png' });
  return fileType === 'gif' ? recode(picture, 'png', 'gif') : picture;
}
