/*
 * Checks in a real Chromium how elements animate, pause, stop and leave, using the browser's own
 * animation objects and computed styles. All tests share one page, and each opens its elements
 * through a new FakeServer. The functions given to page.evaluate run inside that page, so they can
 * use only what is defined there, and they return plain values for the comparison outside.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium, scriptOf } from '../../../../test/setup/chromium.ts';

describeInChromium('animations in a browser', () => {
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    browser = await launchChromium();
    page = await browser.newPage();
    // Has to be loaded before the tests, whose page functions use FakeServer, nodeOf and
    // elementOf.
    await page.addScriptTag({ content: await scriptOf('test/setup/client-page.ts') });
  });
  afterAll(() => browser.close());

  test('effects of one element run side by side, each for its own time', async () => {
    const seen = await page.evaluate(async () => {
      const server = new FakeServer();
      const effects = [
        { id: 'short', trigger: 'enter', type: 'fade', duration: 100, easing: 'linear' },
        { id: 'long', trigger: 'enter', type: 'slide', duration: 300, easing: 'linear' },
      ];
      const animations = effects.map((effect) => JSON.stringify(effect));
      const events = ['onEndAnimation'];
      server.open({ id: 'a', class: 'Element', visible: true, innerText: 'A', events, animations });
      const moving = nodeOf('a').getAnimations();
      const times = moving.map(({ effect }) => effect!.getTiming().duration);
      // Both are set to 50 ms: the linear fade of 100 ms is then half done, at opacity 0.5, while
      // the slide of 300 ms has covered a sixth and still has a transform. The styles are read in
      // the same task, so no time passes in between.
      for (const one of moving) one.currentTime = 50;
      const { opacity, transform } = getComputedStyle(nodeOf('a'));
      await Promise.all(moving.map(({ finished }) => finished));
      // Leaves the client a moment to report the last end after the browser has finished.
      await new Promise((done) => setTimeout(done, 50));
      const ends = server.events().map(({ content }) => (content as { id: string }).id);
      return {
        times,
        opacity,
        isAway: transform !== 'none',
        ends,
        left: nodeOf('a').style.transitionProperty,
      };
    });
    expect(seen).toEqual({
      times: [100, 300],
      opacity: '0.5',
      isAway: true,
      ends: ['short', 'long'],
      left: '',
    });
  });

  test('a pause holds the element where it is', async () => {
    const seen = await page.evaluate(async () => {
      const server = new FakeServer();
      server.open({ id: 'a', class: 'Element', events: ['onEndAnimation'] });
      const state = (opacity: number) => ({ style_opacity: opacity });
      const segments = [{ from: state(0), to: state(1), duration: 100, easing: 'linear' }];
      elementOf('a').playAnimation({ segments });
      const [moving] = nodeOf('a').getAnimations();
      elementOf('a').pauseAnimation();
      // The time is set while the animation is held, at half of its 100 ms. The wait that follows
      // is twice the whole duration, so an animation that was still running would have ended and
      // sent its event.
      moving!.currentTime = 50;
      await new Promise((done) => setTimeout(done, 200));
      const held = [getComputedStyle(nodeOf('a')).opacity, server.events().length];
      elementOf('a').resumeAnimation();
      await moving!.finished;
      await new Promise((done) => setTimeout(done, 50));
      return [...held, server.events().length];
    });
    // Held at half with no event sent, then exactly one event after going on.
    expect(seen).toEqual(['0.5', 0, 1]);
  });

  test('a stop puts the element at the end at once, whether it moves or is held', async () => {
    const seen = await page.evaluate(() =>
      [false, true].map((held) => {
        new FakeServer().open({ id: 'a', class: 'Element' });
        // A minute is far too long to reach the end by itself. The end is 0.5 so that it differs
        // both from the start and from the opacity of 1 that a node without styles has.
        const segments = [{ from: { style_opacity: 0 }, to: { style_opacity: 0.5 }, duration: 60_000 }];
        elementOf('a').playAnimation({ segments });
        if (held) elementOf('a').pauseAnimation();
        elementOf('a').stopAnimation();
        return getComputedStyle(nodeOf('a')).opacity;
      }),
    );
    expect(seen).toEqual(['0.5', '0.5']);
  });

  test('an element that its parent hides meanwhile still reaches its end', async () => {
    const meanwhile = await page.evaluate(() => {
      const server = new FakeServer();
      const animations = [JSON.stringify({ trigger: 'exit', type: 'fade', duration: 100 })];
      const child = { id: 'a', class: 'Element', visible: true, animations };
      server.open({ id: 'box', class: 'Element', children: [child] });
      // Hiding the child starts its exit fade; the parent is hidden right after, while the fade
      // has barely begun.
      server.send({ obj: 'a', id: 'updateElement', cnt: { visible: false } });
      server.send({ obj: 'box', id: 'updateElement', cnt: { visible: false } });
      return nodeOf('a').style.display;
    });
    // An empty display shows that the child was still leaving and not hidden at once; the wait
    // below fails by timeout if its end never comes.
    expect(meanwhile).toBe('');
    await page.waitForFunction(() => nodeOf('a').style.display === 'none');
  });
});
