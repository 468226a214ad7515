import { build } from 'esbuild';
import { chromium, type Browser, type BrowserServer, type Page } from 'playwright-core';
import { describe, type TestContext } from 'vitest';
import { findChromium } from '../../src/server/services/pages/find-chromium.ts';
import { findProgram } from './programs.ts';

const browser = findChromium();
/** The same engine without windows, where the machine has it: a page costs a fraction of the processor's time. */
const lean = (!process.env['CHROMIUM'] && findProgram('chromium-headless-shell')) || browser;
const mustRun = process.env['CI'] === 'true';

/** For tests that need a browser. Without one they are skipped, but never where a green run has to mean something. */
export const describeInChromium = browser || mustRun ? describe : describe.skip;
if (!browser && !mustRun) {
  console.warn(
    'No Chromium was found: its tests are skipped. Name one in the environment variable CHROMIUM.',
  );
}

/** Only a failure waits that long: on a busy machine a page with both sides takes a minute to start. */
const patience = 90_000;

/** The browsers that run already, by what they were started with. They end with the process. */
const running = new Map<string, Promise<BrowserServer>>();

/**
 * Files that run in one process share a browser, each with pages of its own: to close it ends only these.
 * `whole` is for what only a browser with windows does, as speaking.
 */
export async function launchChromium(more: string[] = [], { whole = false } = {}): Promise<Browser> {
  if (!browser) throw new Error('No Chromium was found. Name one in the environment variable CHROMIUM.');
  const executablePath = whole ? browser : lean;
  const args = [
    '--no-sandbox',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--disable-quic',
    ...more,
  ];
  const key = [executablePath, ...args].join(' ');
  if (!running.has(key)) running.set(key, chromium.launchServer({ executablePath, args }));
  const connected = await chromium.connect((await running.get(key)!).wsEndpoint());
  opened.add(connected);
  connected.on('disconnected', () => void opened.delete(connected));
  return connected.on('context', (context) => context.setDefaultTimeout(patience));
}

const opened = new Set<Browser>();

/** Prints what the pages of a failed test show, for whoever looks for its cause. */
export async function tellPages({ task }: TestContext): Promise<void> {
  if (task.result?.state !== 'fail') return;
  const pages = [...opened].flatMap((one) => one.contexts()).flatMap((context) => context.pages());
  for (const page of pages) console.error(`${task.name}: ${page.url()} showed\n${await textOf(page)}`);
}

/** What a page says, also when it answers no more. */
const textOf = (page: Page): Promise<string> =>
  page.innerText('body', { timeout: 2000 }).catch((error: Error) => error.message);

/** A module with all that it imports, as one classic script. */
export async function scriptOf(file: string): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [file],
    bundle: true,
    write: false,
    format: 'iife',
    target: 'es2022',
    logLevel: 'warning',
  });
  return outputFiles[0]!.text;
}
