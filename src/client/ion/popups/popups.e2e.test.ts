import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { PopupOptions } from '../../../shared/wire/popup-options.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import { describeInChromium, launchChromium, scriptOf } from '../../../../test/setup/chromium.ts';
import { takesPresses } from '../../../../test/setup/gestures.ts';

const popup = (cbId: string, options: PopupOptions): UiCommand => ({ id: 'popup', cnt: { options, cbId } });

/** Each is opened over the one before. */
const stack: UiCommand[] = [
  popup('sheet', { type: 'actionsheet', buttons: ['Edit', { text: 'Cancel', cancel: true }] }),
  popup('menu', { type: 'menu', refObj: 'opener', items: [{ id: 'one', title: 'One' }] }),
  { id: 'confirm', cnt: { txt: 'Sure?', cbId: 'confirm' } },
  popup('loading', { type: 'loading', message: 'Wait' }),
];

describeInChromium('popups', () => {
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    browser = await launchChromium();
    page = await browser.newPage();
    await page.addScriptTag({ content: await scriptOf('test/setup/ion-page.ts') });
  });
  afterAll(() => browser.close());

  beforeEach(() =>
    page.evaluate(() => {
      globalThis.server = startIon();
      server.open({ id: 'opener', class: 'Button', innerText: 'Open' }, { id: 'field', class: 'Input' });
      document.getElementById('opener')!.focus();
    }),
  );

  const send = (...commands: UiCommand[]): Promise<void> =>
    page.evaluate((list) => server.send(...list), commands);
  /** Waits for an event of that kind; the contents of all that have come since the last call. */
  async function heard(id = 'popupBoxReturn'): Promise<unknown[]> {
    const sent = await page.waitForFunction((name) => {
      const events = server.received.flat().filter((event) => event.id === name);
      return events.length > 0 && events.map(({ content }) => content);
    }, id);
    await page.evaluate(() => server.events());
    return (await sent.jsonValue()) as unknown[];
  }
  const back = (): Promise<void> => page.evaluate(() => history.back());
  const focused = (): Promise<string | undefined> =>
    page.evaluate(() => document.activeElement?.textContent?.trim() || document.activeElement?.tagName);

  test('every "back" closes the uppermost popup, and only then the page hears of it', async () => {
    await send({ id: 'historyPush', cnt: {} }, ...stack);
    expect(await heard()).toEqual([{ cbId: 'loading' }]);
    await page.evaluate(() =>
      handleBack('navigation', () => {
        server.frame.sendEvents([{ id: 'onBack' }]);
        return true;
      }),
    );
    for (const answer of [{ cbId: 'confirm', res: false }, { cbId: 'menu' }, { cbId: 'sheet' }]) {
      await back();
      expect(await heard()).toEqual([answer]);
    }
    await back();
    await heard('onBack');
  });

  test('the keyboard stays in the open popup, and the focus returns after it', async () => {
    await send({ id: 'prompt', cnt: { txt: 'Name', def: 'Anna', cbId: 'name' } });
    await page.waitForFunction(() => document.activeElement?.id === 'prompt');
    await page.keyboard.type('!');
    for (const next of ['Cancel', 'Ok', 'INPUT']) {
      await page.keyboard.press('Tab');
      expect(await focused()).toBe(next);
    }
    await page.keyboard.press('Enter');
    expect(await heard()).toEqual([{ cbId: 'name', res: 'Anna!' }]);
    expect(await focused()).toBe('Open');
  });

  test('the focus returns also when popups close in another order than they have opened', async () => {
    const loading = { type: 'loading', message: 'Wait' } as const;
    await send(popup('loading', loading), { id: 'alert', cnt: 'Saved' });
    await send(popup('dismiss', { ...loading, dismiss: true }));
    await page.waitForFunction(() => !document.querySelector('ion-loading'));
    await takesPresses(page);
    await page.click('.alert-button');
    await page.waitForFunction(() => !document.querySelector('ion-alert'));
    expect(await focused()).toBe('Open');
  });

  test('a loading layer takes the keys of a button, but not of a field', async () => {
    const loading = popup('loading', { type: 'loading' });
    await send(loading);
    expect(await focused()).toBe('ION-LOADING');
    await send(popup('dismiss', { type: 'loading', dismiss: true }));
    await page.waitForFunction(() => !document.querySelector('ion-loading'));
    await page.focus('#field');
    await send(loading);
    await page.keyboard.type('Anna');
    expect(await page.inputValue('#field')).toBe('Anna');
  });

  test('a key that is still held from before answers no question', async () => {
    await page.keyboard.down('Enter');
    await send({ id: 'confirm', cnt: { txt: 'Delete?', cbId: 'confirm' } });
    await page.waitForFunction(() => document.activeElement?.matches('ion-alert *'));
    await page.keyboard.down('Enter');
    await page.keyboard.up('Enter');
    expect(await page.evaluate(() => server.events())).toEqual([]);
    await page.keyboard.press('Enter');
    expect(await heard()).toEqual([{ cbId: 'confirm', res: true }]);
  });

  test('Enter answers two questions that have come at once, the upper one first', async () => {
    const [lower, upper] = ['lower', 'upper'].map((cbId) => ({ id: 'confirm', cnt: { txt: 'Sure?', cbId } }));
    await send(lower!, upper!);
    await takesPresses(page);
    for (const cbId of ['upper', 'lower']) {
      await page.waitForFunction(() => document.activeElement?.matches('ion-alert:last-of-type button'));
      await page.keyboard.press('Enter');
      expect(await heard()).toEqual([{ cbId, res: true }]);
    }
    expect(await focused()).toBe('Open');
  });

  test('Escape closes the uppermost popup alone', async () => {
    await send(...stack.slice(0, 2));
    await page.keyboard.press('Escape');
    expect(await heard()).toEqual([{ cbId: 'menu' }]);
    await page.keyboard.press('Escape');
    expect(await heard()).toEqual([{ cbId: 'sheet' }]);
    expect(await focused()).toBe('Open');
  });

  test('two quick presses are one answer', async () => {
    await send({ id: 'confirm', cnt: { txt: 'Sure?', cbId: 'confirm' } });
    await page.evaluate(() => {
      const [cancel, ok] = document.querySelectorAll<HTMLElement>('.alert-button');
      ok!.click();
      cancel!.click();
      server.send({ id: 'closePopup', cnt: 'confirm' });
    });
    await page.waitForTimeout(600);
    expect(await heard()).toEqual([{ cbId: 'confirm', res: true }]);
  });
});
