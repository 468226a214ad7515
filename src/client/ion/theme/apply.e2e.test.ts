import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { lookSheet } from '../../../../scripts/build/look-sheet.mjs';
import { describeInChromium, launchChromium, scriptOf } from '../../../../test/setup/chromium.ts';

const html = `<link rel="stylesheet" href="/objects/ion/kit-ios.css"><style id="own">#own-rule { color: red }</style>
  <div id="app-ui"></div>`;

describeInChromium('theme colours', () => {
  let browser: Browser;
  let page: Page;
  let script: string;

  beforeAll(async () => {
    browser = await launchChromium();
    page = await browser.newPage();
    script = await scriptOf('test/setup/ion-page.ts');
    await page.route('**/*', async (route) => {
      const isSheet = route.request().url().endsWith('.css');
      const body = isSheet ? await lookSheet('ios', true) : html;
      await route.fulfill({ body, contentType: isSheet ? 'text/css' : 'text/html' });
    });
  });
  afterAll(() => browser.close());

  beforeEach(async () => {
    await page.goto('http://app.test/');
    await page.addScriptTag({ content: script });
  });

  /** The colours of a button that is pressed and of one in a coloured bar, and what stands before the app's own style. */
  const apply = (theme: Record<string, string>): Promise<string[]> =>
    page.evaluate((colors) => {
      const server = startIon('ios');
      const { updateCssRules } = IonHelper;
      updateCssRules(); // the first page may be there before the theme
      server.send({ id: 'loadStyle', cnt: { req: {}, theme: colors } });
      updateCssRules();
      document.getElementById('app-ui')!.innerHTML =
        '<p class="button activated" style="transition: none"></p>' +
        '<div class="toolbar" primary><p class="bar-button bar-button-default"></p></div>';
      const pressed = getComputedStyle(document.querySelector('.button')!).backgroundColor;
      const inBar = getComputedStyle(document.querySelector('.bar-button')!).color;
      const added = document.getElementById('own')!.previousElementSibling!;
      return [pressed, inBar, added.tagName];
    }, theme);

  const colours = ['rgb(206, 77, 11)', 'rgb(255, 255, 255)'];

  test("the family's own sheet takes the colours", async () => {
    expect(await apply({ primary: '#e5550c' })).toEqual([...colours, 'LINK']);
  });

  test('a sheet that may not be changed gets a sheet of rules before the app’s own', async () => {
    const theme = { primary: '#e5550c', simulateBulkCSSUpdate: 'true' };
    expect(await apply(theme)).toEqual([...colours, 'STYLE']);
  });
});
