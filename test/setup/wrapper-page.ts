import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { loader, pageScript } from '../../scripts/build/page-scripts.mjs';
import { styleSheet } from '../../scripts/build/style-sheet.mjs';
import type { Requirements } from '../../src/shared/wire/element-config.ts';
import type {} from './client-page.ts';
import { wrapperRequirements } from '../../src/shared/widgets/wrappers/requirements.ts';

/** What every page begins with, made as the build makes it. */
const base = (async () => {
  const date = await pageScript(['npm/moment'], { first: loader, run: false });
  const client = await pageScript(['../test/setup/client-page'], { given: date.packed });
  const jquery = await pageScript(['entries/objects/wrappers/jquery'], { given: client.packed });
  return { text: date.text + client.text + jquery.text, packed: jquery.packed };
})();

interface PageOptions extends BrowserContextOptions {
  /** The test says how time goes on. */
  hasClock?: boolean;
}

/** Opens a browser's page with the client of a test, and with what these widgets over libraries require. */
export const openWrapperPage = (
  browser: Browser,
  widgets: (keyof typeof wrapperRequirements)[],
  options?: PageOptions,
): Promise<Page> =>
  openPage(
    browser,
    widgets.map((name) => wrapperRequirements[name]),
    options,
  );

/** The same with what a screen requires. Its scripts find a frame, as in an app; a new one would not know what they do. */
export async function openPage(
  browser: Browser,
  requirements: Requirements[],
  { hasClock, ...options }: PageOptions = {},
): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 400, height: 600 }, hasTouch: true, ...options });
  if (hasClock) await page.clock.install(); // libraries take the page's functions when they load
  await page.route('http://club.test/', (route) => route.fulfill({ contentType: 'text/html', body: '' }));
  await page.goto('http://club.test/');
  const { text, packed: given } = await base;
  await page.addScriptTag({ content: text });
  await page.addStyleTag({
    content: 'body { margin: 0 } #app-ui { position: relative; height: 100%; overflow: hidden }',
  });
  const textOf = async (address: string): Promise<string> => {
    if (address.endsWith('.css')) return styleSheet(address.replace('objects', 'src/client'), false);
    return (await pageScript([`entries/${address.replace('.js', '')}`], { given })).text;
  };
  // What the client asks for itself, later.
  await page.route('http://club.test/objects/**', async (route) =>
    route.fulfill({
      contentType: route.request().url().endsWith('.css') ? 'text/css' : 'text/javascript',
      body: await textOf(new URL(route.request().url()).pathname.slice(1)),
    }),
  );
  await page.evaluate(() => {
    screenServer = new FakeServer();
  });
  for (const address of requirements.flatMap((map) => Object.keys(map))) {
    if (address.includes('://')) continue; // the test stands in for other sites
    const content = await textOf(address);
    await (address.endsWith('.css') ? page.addStyleTag({ content }) : page.addScriptTag({ content }));
  }
  return page;
}
