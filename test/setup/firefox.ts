import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import { afterAll, onTestFinished } from 'vitest';
import { describeWith } from './describe-with.ts';
import { findProgram } from './programs.ts';

const program = 'firefox-esr';
export const describeInFirefox = describeWith(program, program);

let browser: Promise<Browser> | undefined;
afterAll(async () => (await browser)?.close());

/** A page that nobody has used before. It ends with the test. */
export async function openFirefox(): Promise<Page> {
  browser ??= puppeteer.launch({
    browser: 'firefox',
    executablePath: findProgram(program)!,
    defaultViewport: { width: 390, height: 844 },
  });
  const context = await (await browser).createBrowserContext();
  onTestFinished(() => context.close());
  const page = await context.newPage();
  const [goto, reload] = [page.goto.bind(page), page.reload.bind(page)];
  page.goto = (...where) => goto(...where).catch(unlessItGoesOn);
  page.reload = (...how) => reload(...how).catch(unlessItGoesOn);
  return page;
}

/** The app's first page leads to the next one while it still loads, and the driver may take that for a failure. */
function unlessItGoesOn(error: Error): null {
  if (error.message.includes('NS_BINDING_ABORTED')) return null;
  throw error;
}
