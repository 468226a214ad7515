import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../../test/setup/chromium.ts';
import { takesPresses } from '../../../../test/setup/gestures.ts';
import { openIonPage } from '../../../../test/setup/ion-browser.ts';
import type { ViewOptions } from '../../../shared/wire/element-config.ts';

/** An opener of 100 x 40 px at a place of the screen. */
function openScreen([look, left, top]: readonly ['ios' | 'md', number, number]): void {
  const style = { position: 'absolute', left: `${left}px`, top: `${top}px`, width: '100px', height: '40px' };
  globalThis.server?.frame.life.abort(); // the client of the test before listens to the history too
  globalThis.server = startIon(look);
  server.open({ id: 'opener', class: 'Button', style });
  nodeOf('opener').focus();
}

/** A popup view of 200 x 100 px, or as a page with a bar. */
function openPopup(options: ViewOptions): void {
  const bar = { id: 'bar', class: 'IonNavBar', backButton: true, events: ['onBackButton'] };
  const header = { id: 'header', class: 'IonHeader', children: [bar] };
  const box = { id: 'box', class: 'Container', style: { height: '100px' } };
  const elements = [options.modal ? { id: 'page', class: 'IonPage', children: [header] } : box];
  const view = { id: 'popup', type: 'view', req: {}, elements, options: { mode: 'popup', ...options } };
  server.send({ id: 'openView', cnt: view });
  server.events();
}

type Placement = [where: string, opener: [left: number, top: number], box: [left: number, top: number]];
const boxes: Record<'ios' | 'md', Placement[]> = {
  ios: [
    ['below its element', [300, 300], [250, 349]],
    ['above it where there is no room below', [300, 740], [250, 631]],
    ['inside the screen', [0, 300], [0, 349]],
  ],
  md: [
    ['over its element', [300, 300], [250, 300]],
    ['over it, upwards, where there is no room below', [300, 740], [250, 680]],
    ['inside the screen', [0, 300], [0, 300]],
  ],
};

describeInChromium.each(['ios', 'md'] as const)('popup views on %s', (look) => {
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    browser = await launchChromium();
    page = await openIonPage(browser, look, { viewport: { width: 800, height: 800 } });
    await page.addScriptTag({ content: `${String(openScreen)}; ${String(openPopup)}` });
  });
  afterAll(() => browser.close());

  async function open(options: ViewOptions, left = 300, top = 300): Promise<void> {
    await page.evaluate((place) => openScreen(place), [look, left, top] as const);
    await page.evaluate((given) => openPopup(given), options);
    await takesPresses(page);
  }
  const sides = (selector: string): Promise<number[] | undefined> =>
    page.evaluate((found) => {
      const box = document.querySelector(found)?.getBoundingClientRect();
      return box && [box.left, box.top, box.right, box.bottom].map(Math.round);
    }, selector);
  const close = async (): Promise<void> => {
    await page.evaluate(() => server.send({ id: 'closeView', cnt: { id: 'popup' } }));
    await page.waitForSelector('ion-modal, ion-popover', { state: 'detached' });
  };
  const told = (): Promise<string[]> =>
    page.evaluate(() => server.events().map(({ obj, id }) => `${obj ?? ''} ${id}`.trim()));

  test.each(boxes[look])('a box shows %s', async (_, [left, top], [x, y]) => {
    await open({ ref: { id: 'opener' }, width: '200px' }, left, top);
    expect(await sides('.popover-content')).toEqual([x, y, x + 200, y + 100]);
    expect(await page.locator('.popover-arrow').count()).toBe(look === 'ios' ? 1 : 0);
  });

  test('a box without an element shows in the middle, or at an edge', async () => {
    await open({ width: '200px' });
    expect(await sides('.popover-content')).toEqual([300, 350, 500, 450]);
    await open({ width: '200px', position: 'top' });
    expect(await sides('.popover-content')).toEqual([300, 0, 500, 100]);
  });

  test('a page comes up, keeps the keyboard and goes; a press beside it presses its back button once', async () => {
    await open({ modal: true, autoclose: true });
    expect(await sides('.modal-wrapper')).toEqual([100, 100, 700, 700]);
    await page.keyboard.press('Tab');
    expect(await page.evaluate(() => document.activeElement?.className)).toContain('back-button');
    await page.mouse.click(400, 400); // inside
    expect(await told()).toEqual([]);
    await page.touchscreen.tap(50, 50);
    expect(await told()).toEqual(['bar onBackButton']);
    await close();
    expect(await page.evaluate(() => [document.activeElement?.id, Client.eleMap['popup']])).toEqual([
      'opener',
      undefined,
    ]);
  });

  test('after Enter in a field the tab key goes on from there', async () => {
    await open({ modal: true });
    await page.evaluate(() => {
      for (const id of ['name', 'town', 'street'])
        server.send({ obj: 'page', id: 'insertBefore', cnt: { child: { id, class: 'IonInput' } } });
    });
    for (const [key, next] of [
      ['Tab', 'street'],
      ['Shift+Tab', 'name'],
    ] as const) {
      await page.focus('#town');
      for (const one of ['Enter', key]) await page.keyboard.press(one);
      expect(await page.evaluate(() => document.activeElement!.id)).toBe(next);
    }
  });

  test('a press beside a box goes back in the history', async () => {
    await open({ ref: { id: 'opener' } });
    await page.evaluate(() => server.send({ id: 'historyPush', cnt: {} }));
    await page.mouse.click(700, 50);
    await expect.poll(told).toEqual(['onHistoryPop']);
  });
});
