import puppeteer from 'puppeteer-core';
import { onTestFinished } from 'vitest';
import { describeWith } from './describe-with.ts';
import type { EnginePage } from './engine-page.ts';
import { findProgram } from './programs.ts';

const program = 'firefox-esr';
export const describeInFirefox = describeWith(program, program);

/** Ends with the test. */
export async function openFirefox(): Promise<EnginePage> {
  const browser = await puppeteer.launch({
    browser: 'firefox',
    executablePath: findProgram(program)!,
    defaultViewport: { width: 390, height: 844 },
  });
  onTestFinished(() => browser.close());
  return (await browser.newPage()) as EnginePage; // the page that is there already never has the focus
}
