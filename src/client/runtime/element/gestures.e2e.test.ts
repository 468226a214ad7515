import type { Browser, CDPSession, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { describeInChromium, launchChromium, scriptOf } from '../../../../test/setup/chromium.ts';

const phone =
  'Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 Chrome/120.0.0.0 Mobile Safari/537.36';

declare global {
  var server: InstanceType<typeof FakeServer>;
}

describeInChromium('gestures on a phone', () => {
  let browser: Browser;
  let script: string;
  let page: Page;
  let devTools: CDPSession;

  beforeAll(async () => {
    script = await scriptOf('test/setup/client-page.ts');
    browser = await launchChromium();
  });
  afterAll(() => browser.close());

  /** The page's clock moves only with the finger: a slow machine would make a swipe too slow to be one. */
  beforeEach(async () => {
    page = await browser.newPage({ hasTouch: true, isMobile: true, userAgent: phone });
    devTools = await page.context().newCDPSession(page);
    await page.clock.install({ time: 0 });
    await page.clock.pauseAt(3_600_000);
    await page.addScriptTag({ content: script });
  });
  afterEach(() => page.close());

  /** A list that scrolls, with two rows; the second listens to swipes itself. */
  beforeEach(() =>
    page.evaluate(() => {
      const style = { height: '100px' };
      const events = ['onSwipe', 'onPan', 'onClick', 'onContextmenu', 'onDblclick'];
      globalThis.server = new FakeServer();
      server.open({
        id: 'list',
        class: 'Element',
        style: { height: '200px', overflow: 'auto' },
        events,
        children: [
          { id: 'plain', class: 'Element', style },
          { id: 'own', class: 'Element', style, events: ['onSwipe'] },
          { id: 'rest', class: 'Element', style: { height: '2000px' } },
        ],
      });
    }),
  );

  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    devTools.send('Input.dispatchTouchEvent', { type, touchPoints });

  async function swipe(y: number, [dx, dy]: [number, number]): Promise<void> {
    await touch('touchStart', { x: 200, y });
    for (let part = 1; part <= 10; part++) {
      await touch('touchMove', { x: 200 + (dx * part) / 10, y: y + (dy * part) / 10 });
      await page.clock.runFor(16);
    }
    await touch('touchEnd');
  }

  /** The events so far, each kind of an element once. */
  async function heard(): Promise<string[]> {
    const events = await page.evaluate(() => server.received.flat());
    return [...new Set(events.map(({ obj, id }) => `${obj} ${id}`))].sort();
  }

  test('a swipe over a list is seen, also where a pan is listened to', async () => {
    await swipe(50, [-150, 0]);
    await expect.poll(heard).toEqual(['list onPan', 'list onSwipe']);
  });

  test('the inner element keeps its swipe to itself', async () => {
    await swipe(150, [-150, 0]);
    await expect.poll(heard).toEqual(['list onPan', 'own onSwipe']);
  });

  test('the list scrolls all the same, and a closed element hears nothing', async () => {
    await page.evaluate(() => server.send({ obj: 'list', id: 'removeChild', cnt: { id: 'own' } }));
    await swipe(150, [0, -100]);
    await expect.poll(() => page.evaluate(() => nodeOf('list').scrollTop)).toBeGreaterThan(20);
    expect(await heard()).not.toContain('own onSwipe');
  });

  test('a long press asks for the menu', async () => {
    await touch('touchStart', { x: 200, y: 50 });
    await expect.poll(() => page.clock.runFor(400).then(heard)).toEqual(['list onContextmenu']);
  });

  test('a tap is a click', async () => {
    await page.touchscreen.tap(200, 50);
    await expect.poll(heard).toEqual(['list onClick']);
    const [click] = await page.evaluate(() => server.events());
    expect(click!.content).toMatchObject({ target: 'plain', clientX: 200 });
  });
});
