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
  return context.newPage();
}
