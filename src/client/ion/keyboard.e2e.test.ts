import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { describeInChromium, launchChromium, scriptOf } from '../../../test/setup/chromium.ts';

const agents = {
  ios: 'Mozilla/5.0 (iPhone; CPU iPhone OS 16_0 like Mac OS X) AppleWebKit/605.1.15 Mobile/15E148 Safari/604.1',
  android:
    'Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 Chrome/120.0.0.0 Mobile Safari/537.36',
};

/** A page of 700 px; the lower edge of its field is at 500 px. */
const markup = `<style>
    ion-page, scroll-content { position: absolute; inset: 0; overflow: auto }
    input { position: absolute; top: 470px; height: 30px; box-sizing: border-box }
  </style>
  <ion-page><scroll-content><input><div style="height: 2000px"></div></scroll-content></ion-page>`;

describeInChromium.each(['ios', 'android'] as const)('the keyboard on %s', (system) => {
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    browser = await launchChromium();
    const viewport = { width: 400, height: 700 };
    page = await browser.newPage({
      userAgent: agents[system],
      viewport,
      screen: { width: 400, height: 800 },
    });
    await page.addScriptTag({ content: await scriptOf('test/setup/ion-page.ts') });
  });
  afterAll(() => browser.close());

  beforeEach(() =>
    page.evaluate((html) => {
      document.body.style.cssText = 'position: fixed; inset: 0; margin: 0';
      globalThis.server = startIon();
      document.getElementById('app-ui')!.innerHTML = html;
      document.querySelector('input')!.focus();
    }, markup),
  );

  /** What the phone reports. */
  const report = (keyboard: boolean, keyboardHeight?: number): Promise<void> =>
    page.evaluate((change) => server.frame.device.setProp(change), { keyboard, keyboardHeight });
  /** Keys that a widget draws itself, 260 px high. */
  const ownKeys = (shown: boolean): Promise<void> =>
    page.evaluate((on) => IonHelper.onChangeKeyboardVisibility(on, 260), shown);
  /** The room made below the page, and how far it is scrolled in the end. */
  async function state(): Promise<unknown[]> {
    await page.waitForTimeout(500);
    return page.evaluate(() => [
      document.querySelector<HTMLElement>('ion-page')!.style.bottom,
      document.querySelector('scroll-content')!.scrollTop,
    ]);
  }

  if (system === 'ios') {
    test('the page ends at the keyboard, the field stands above it, and all of it is undone', async () => {
      await report(true, 300);
      expect(await state()).toEqual(['300px', 110]);
      await report(true, 320);
      expect(await state()).toEqual(['320px', 110]);
      await report(false);
      expect(await state()).toEqual(['', 110]);
    });

    test('a field that stays in view moves nothing', async () => {
      await report(true, 100);
      expect(await state()).toEqual(['', 0]);
      await report(false);
    });
  } else {
    test('the system makes room itself, and the field loses the focus with the keyboard', async () => {
      await report(true, 300);
      expect(await state()).toEqual(['', 0]);
      await report(false);
      expect(await page.evaluate(() => document.activeElement!.tagName)).toBe('BODY');
    });
  }

  test("a widget's own keys make room, and the phone's keyboard that goes meanwhile does not take it away", async () => {
    await report(true, 100);
    await ownKeys(true);
    await report(false);
    expect(await state()).toEqual(['260px', 70]);
    await ownKeys(false);
    expect(await state()).toEqual(['', 70]);
  });
});
