import { existsSync } from 'node:fs';

const places = [
  '/usr/bin/chromium',
  '/usr/bin/chromium-browser',
  '/usr/bin/google-chrome',
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  'C:/Program Files/Google/Chrome/Application/chrome.exe',
];

/** The machine's Chromium: the one that the setting CHROMIUM names, or one in a usual place. */
export const findChromium = (): string | undefined =>
  process.env['CHROMIUM'] || places.find((place) => existsSync(place));
