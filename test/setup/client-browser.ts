import type { Page } from 'playwright-core';
import { scriptOf } from './chromium.ts';

const script = scriptOf('test/setup/client-page.ts');
const sheet = scriptOf('src/pages/base.css');

/** Brings the generic widgets into a browser's page, and functions of the test, which are known there by their names. */
export async function loadClient(
  page: Page,
  ...functions: ((...values: never[]) => unknown)[]
): Promise<void> {
  const named = functions.map((one) => `globalThis.${one.name} = ${String(one)};`);
  await page.addScriptTag({ content: (await script) + named.join('\n') });
  await page.addStyleTag({ content: await sheet });
}
