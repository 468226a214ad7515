import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../test/setup/chromium.ts';
import { openIonPage } from '../../../test/setup/ion-browser.ts';
import type { ElementConfig } from '../../shared/wire/element-config.ts';

const agents = {
  ios: 'Mozilla/5.0 (iPhone; CPU iPhone OS 16_0 like Mac OS X) AppleWebKit/605.1.15 Mobile/15E148 Safari/604.1',
  android:
    'Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 Chrome/120.0.0.0 Mobile Safari/537.36',
};

/** A page of 700 px; the lower edge of its field is at 500 px. */
const content: ElementConfig = {
  id: 'content',
  class: 'IonContent',
  children: [
    {
      id: 'field',
      class: 'Input',
      style: 'position: absolute; top: 470px; height: 30px; box-sizing: border-box',
    },
    { id: 'long', class: 'Container', style: 'height: 2000px' },
  ],
};
const footer: ElementConfig = {
  id: 'footer',
  class: 'IonFooter',
  children: [{ id: 'bar', class: 'Container', style: 'height: 50px' }],
};

describeInChromium.each(['ios', 'android'] as const)('the keyboard on %s', (system) => {
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    browser = await launchChromium();
    page = await openIonPage(browser, 'ios', {
      userAgent: agents[system],
      screen: { width: 400, height: 800 },
    });
  });
  afterAll(() => browser.close());

  const open = (...children: ElementConfig[]): Promise<void> =>
    page.evaluate((elements) => {
      globalThis.server = startIon('ios');
      server.open({ id: 'page', class: 'IonPage', children: elements });
      nodeOf('field').focus();
    }, children);
  beforeEach(() => open(content));

  /** What the phone reports. */
  const report = (keyboard: boolean, keyboardHeight?: number): Promise<void> =>
    page.evaluate((change) => server.frame.device.setProp(change), { keyboard, keyboardHeight });
  /** Keys that a widget draws itself, 260 px high. */
  const ownKeys = (shown: boolean): Promise<void> =>
    page.evaluate((on) => IonHelper.onChangeKeyboardVisibility(on, 260), shown);
  /** Where the page ends, and how far it is scrolled. */
  const state = (): Promise<number[]> =>
    page.evaluate(() => [
      nodeOf('page').getBoundingClientRect().bottom,
      document.querySelector('scroll-content')!.scrollTop,
    ]);

  if (system === 'ios') {
    test('the page ends at the keyboard, the field stands above it, and all of it is undone', async () => {
      await report(true, 300);
      await expect.poll(state).toEqual([400, 110]);
      await report(true, 320);
      await expect.poll(state).toEqual([380, 110]);
      await report(false);
      await expect.poll(state).toEqual([700, 110]);
    });

    test('a footer stands between the field and the keyboard', async () => {
      await open(content, footer);
      await report(true, 300);
      await expect.poll(state).toEqual([400, 160]);
      await report(false);
    });

    test('the options of a field and passing messages end above it', async () => {
      const list = [{ n: 'Rome', v: 1 }];
      await open({
        id: 'content',
        class: 'IonContent',
        children: [{ id: 'field', class: 'IonAutoComplete', list }],
      });
      await report(true, 300);
      await page.keyboard.type('ro');
      await page.evaluate(() => IonHelper.createToast({ message: 'Saved', showCloseButton: true }));
      const ends = (): Promise<number[]> =>
        page
          .locator('.ion-autocomplete-cmp, .toast-wrapper')
          .evaluateAll((nodes) => nodes.map((node) => node.getBoundingClientRect().bottom));
      await expect.poll(ends).toEqual([400, 390]);
      await report(false);
    });

    test('a field that stays in view moves nothing', async () => {
      await report(true, 100);
      await expect.poll(state).toEqual([700, 0]);
      await report(false);
    });
  } else {
    test('the system makes room itself, and the field loses the focus with the keyboard', async () => {
      await report(true, 300);
      await expect.poll(state).toEqual([700, 0]);
      await report(false);
      expect(await page.evaluate(() => document.activeElement!.tagName)).toBe('BODY');
    });
  }

  test("a widget's own keys make room, and the phone's keyboard that goes meanwhile does not take it away", async () => {
    await report(true, 100);
    await ownKeys(true);
    await report(false);
    await expect.poll(state).toEqual([440, 70]);
    await ownKeys(false);
    await expect.poll(state).toEqual([700, 70]);
  });
});
