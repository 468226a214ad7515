import { build } from 'esbuild';
import { chromium, type Browser } from 'playwright-core';
import { describe } from 'vitest';
import { findChromium } from '../../src/server/services/pages/find-chromium.ts';

const executablePath = findChromium();
const mustRun = process.env['CI'] === 'true';

/** For tests that need a browser. Without one they are skipped, but never where a green run has to mean something. */
export const describeInChromium = executablePath || mustRun ? describe : describe.skip;
if (!executablePath && !mustRun) {
  console.warn(
    'No Chromium was found: its tests are skipped. Name one in the environment variable CHROMIUM.',
  );
}

export function launchChromium(more: string[] = []): Promise<Browser> {
  if (!executablePath)
    throw new Error('No Chromium was found. Name one in the environment variable CHROMIUM.');
  return chromium.launch({
    executablePath,
    args: [
      '--no-sandbox',
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      '--disable-quic',
      ...more,
    ],
  });
}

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
