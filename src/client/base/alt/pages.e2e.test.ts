/*
 * Runs page changes in a real Chromium, because they depend on layout, transitions and touch
 * input. Helpers defined at the top run inside the browser, while the tests steer from outside
 * through page.evaluate and the DevTools session. Animated changes are checked by setting the
 * clock of the animations to fixed moments; swipes are checked by where the pages stand under the
 * finger, where they come to rest and what the server is told. The pages all stand in a box 314 px
 * wide, which gives the numbers expected below.
 */
import type { Browser, CDPSession, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../../test/setup/chromium.ts';
import { loadClient } from '../../../../test/setup/client-browser.ts';

/** Three pages of different heights with a line below them, in a box of 300 px with a border and some padding. */
function openPages(animation: object, more: object = {}): void {
  // The pages listen for clicks so that a click let through after a drag would turn up among the
  // reported events.
  const page = (id: string, height: number, colour: string) => ({
    id,
    class: 'Container',
    visible: true,
    style: { height: `${height}px`, background: colour },
    innerText: id,
    events: ['onClick'],
  });
  const server = new FakeServer();
  server.open(
    {
      id: 'box',
      class: 'AltContainer',
      selectedPage: 0,
      animations: [JSON.stringify({ duration: 300, easing: 'linear', ...animation })],
      style: { width: '300px', padding: '5px', border: '2px solid' },
      children: [page('a', 100, 'red'), page('b', 200, 'green'), page('c', 100, 'blue')],
      ...more,
    },
    { id: 'below', class: 'Span', innerText: 'below' },
  );
  server.events();
}

const select = (selectedPage: number): void =>
  screenServer.send({ obj: 'box', id: 'updateElement', cnt: { selectedPage } });

/** Left, top and right of a node. */
function placeOf(id: string): number[] {
  const { left, top, right } = nodeOf(id).getBoundingClientRect();
  return [left, top, right].map(Math.round);
}

/**
 * The subtree option takes in the pages inside the box, and CSS transitions count as animations
 * here too.
 */
const moving = (): Animation[] => nodeOf('box').getAnimations({ subtree: true });

/** What is seen at some moments of the change, which is over afterwards. */
async function watch<T>(look: () => T): Promise<T[]> {
  // The animations last 300 ms, so 290 is still within the change; the last 10 ms then run out by
  // themselves.
  const seen = [0, 100, 200, 290].map((ms) => {
    for (const animation of moving()) animation.currentTime = ms;
    return look();
  });
  await untilTrue(() => !moving().length);
  return seen;
}

describeInChromium('pages', () => {
  let browser: Browser;
  let page: Page;
  let devTools: CDPSession;

  beforeAll(async () => {
    browser = await launchChromium();
    page = await browser.newPage({ hasTouch: true, viewport: { width: 600, height: 600 } });
    devTools = await page.context().newCDPSession(page);
    // page.evaluate sends a function as text, without its surroundings, so the helpers that tests
    // call in the browser have to be handed over here.
    await loadClient(page, openPages, select, placeOf, moving, watch);
  });
  afterAll(() => browser.close());

  test('slide side by side, and nothing else in the screen moves', async () => {
    const seen = await page.evaluate(async () => {
      openPages({ trigger: 'change', type: 'slide' });
      const [, below] = placeOf('below');
      const [left, top] = placeOf('a');
      const steps: unknown[] = [];
      // There and back: page a is to the left of page b in both directions.
      for (const [to, first, second] of [
        [1, 'a', 'b'],
        [0, 'a', 'b'],
      ] as const) {
        select(to);
        const frames = await watch(() => {
          const [one, two] = [placeOf(first), placeOf(second)];
          // The second page's left edge lies 14 px after the first one's right edge: twice 5 px of
          // padding and 2 px of border.
          const isTogether = Math.abs(two[0]! - one[2]! - 14) <= 1; // the container's padding and border lie between
          return isTogether && one[1] === top && two[1] === top && placeOf('below')[1];
        });
        // The set folds the four moments into one value if nothing moved. A frame out of line
        // would add false to it.
        steps.push([...new Set(frames)], placeOf(to ? 'b' : 'a').slice(0, 2));
      }
      // The line below keeps its place during a change and moves only afterwards: 100 px down once
      // b with its 200 px has replaced a, and back again after the return.
      return { seen: steps, expected: [[below], [left, top], [below! + 100], [left, top]] };
    });
    expect(seen.seen).toEqual(seen.expected);
  });

  test.each([
    ['one below the other', 'vertical', { height: '100%' }],
    ['one beside the other', 'horizontal', {}],
    ['one above the other', undefined, { height: '100%', position: 'absolute', top: '0px', left: '0px' }],
  ])('full pages keep their size and place where the layout puts them %s', async (_, layout, style) => {
    const seen = await page.evaluate(
      async ([layout, style]) => {
        openPages(
          { trigger: 'change', type: 'fade' },
          { layout, style: { position: 'relative', width: '300px', height: '200px' } },
        );
        const places = (): unknown[] =>
          ['a', 'b'].map((id) => {
            const { left, top, width, height } = nodeOf(id).getBoundingClientRect();
            return [left, top, width, height];
          });
        for (const id of ['a', 'b', 'c']) {
          // Clears the heights that openPages gave the pages, so that the styles of the case
          // decide.
          Object.assign(nodeOf(id).style, { height: '', width: layout ? '' : '100%', ...style });
        }
        // Only the place of page a is kept. During the change both pages must lie exactly there,
        // and b must still do so afterwards.
        const [before] = places();
        select(1);
        const meanwhile = places();
        await watch(() => {});
        return { seen: [...meanwhile, places()[1]], expected: [before, before, before] };
      },
      [layout, style] as const,
    );
    expect(seen.seen).toEqual(seen.expected);
  });

  test('a change during a change begins where the first one ends', async () => {
    const seen = await page.evaluate(async () => {
      openPages({ trigger: 'change', type: 'parallax' }, { events: ['onEndAnimation'] });
      // An element that is not displayed has no client rects, so this lists the pages that take
      // part in the layout.
      const shown = (): string[] => ['a', 'b', 'c'].filter((id) => nodeOf(id).getClientRects().length);
      const steps: unknown[] = [];
      select(1);
      steps.push(shown(), nodeOf('box').style.overflow);
      select(2);
      // Read right after the second select, with no time for the first animation to run out: a is
      // gone already and one event has been sent.
      steps.push(shown(), screenServer.events().length);
      await watch(() => {});
      // Inline styles set for the change must be gone from the page that stays; joined, they give
      // one empty text.
      const { transform, opacity, filter } = nodeOf('c').style;
      return [...steps, shown(), nodeOf('box').style.overflow, transform + opacity + filter];
    });
    expect(seen).toEqual([['a', 'b'], 'hidden', ['b', 'c'], 1, ['c'], '', '']);
  });

  // A touchEnd is sent without points, since no finger is left on the screen.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    devTools.send('Input.dispatchTouchEvent', { type, touchPoints });

  /** Moves a finger over the pages, in steps from the start; the last step stays until the finger is lifted. */
  async function drag(...steps: [dx: number, dy: number][]): Promise<void> {
    await touch('touchStart', { x: 200, y: 50 });
    for (const [dx, dy] of steps) {
      // Steps count from the start at 200, 50 and not from the step before, so [-100, 0] puts the
      // finger at 100, 50.
      await touch('touchMove', { x: 200 + dx, y: 50 + dy });
      await page.evaluate(() => passTime());
    }
  }
  const rest = (): Promise<void> => page.evaluate(() => untilTrue(() => !moving().length));
  /** The left edges of the pages that show, seen from the container's, and what was reported. */
  const state = () =>
    page.evaluate(() => {
      // The 7 px are the border and the padding, so a page at rest stands at 0.
      const left = nodeOf('box').getBoundingClientRect().left + 7;
      const shown = ['a', 'b', 'c'].filter((id) => nodeOf(id).getClientRects().length);
      const events = screenServer.events().map(({ id, content }) => `${id} ${JSON.stringify(content)}`);
      return [...shown.map((id) => `${id} ${placeOf(id)[0]! - left}`), ...events];
    });
  const swipe = (more: object = {}) =>
    page.evaluate((more) => openPages({ trigger: 'swipe', type: 'slide', ...more }), more);

  test('pages follow the finger and change when it has gone far enough', async () => {
    await swipe();
    // The finger ends 50 px to the left, short of the 62.8 px that are a fifth of 314. Page b
    // stands one size further, at -50 + 314 = 264.
    await drag([-20, 0], [-50, 0]);
    expect(await state()).toEqual(['a -50', 'b 264']);
    await touch('touchEnd');
    await rest();
    expect(await state()).toEqual(['a 0']);
    // 100 px are more than 62.8, so this time the page changes and the server hears of it.
    await drag([-20, 0], [-100, 0]);
    await touch('touchEnd');
    await rest();
    const change = 'chgProp {"name":"selectedPage","value":1,"clid":"123456"}';
    expect(await state()).toEqual(['b 0', change, 'onChangePage {"oldPage":0,"newPage":1}']);
  });

  test('beyond the last page the finger draws in vain', async () => {
    await swipe();
    // The first page shows and the finger goes right, where no page comes before it. The page
    // follows at half the way: 100 / 2 = 50.
    await drag([20, 0], [100, 0]);
    expect(await state()).toEqual(['a 50']);
    await touch('touchEnd');
    await rest();
    expect(await state()).toEqual(['a 0']);
  });

  test('the arrow keys turn pages as a finger does', async () => {
    await swipe();
    // The box can take the focus only because following swipes gives it a tabindex.
    await page.focus('#box');
    const slides = await page.evaluate(() => {
      document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight' }));
      // Counted in the same task as the key, before a transition can finish: one for each of the
      // two pages.
      return moving().length;
    });
    expect(slides).toBe(2);
    await rest();
    const change = 'chgProp {"name":"selectedPage","value":1,"clid":"123456"}';
    expect(await state()).toEqual(['b 0', change, 'onChangePage {"oldPage":0,"newPage":1}']);
  });

  test('a finger that comes back changes nothing, and the next one is followed at once', async () => {
    await swipe();
    // Back at 0 the pages already stand where the release puts them. No transition starts, so the
    // drag ends at once and the next finger needs no wait.
    await drag([-20, 0], [-100, 0], [0, 0]);
    await touch('touchEnd');
    await drag([-20, 0], [-100, 0]);
    expect(await state()).toEqual(['a -100', 'b 214']);
    await touch('touchEnd');
    await rest();
  });

  test('a finger that scrolls is left alone, also when it turns aside', async () => {
    await swipe();
    // The direction is judged when the gesture begins, at 2, 20. The later move to -100, 60 is
    // mostly sideways but starts no new gesture.
    await drag([2, 20], [5, 60], [-100, 60]);
    expect(await state()).toEqual(['a 0']);
    await touch('touchEnd');
  });

  test('the server chooses another page under the finger', async () => {
    await swipe();
    await drag([-20, 0], [-100, 0]);
    // Comes while the finger is still down with a and b showing. The drag has to end without a
    // report, and neither the next move nor the lift may shift page c.
    await page.evaluate(() => select(2));
    await touch('touchMove', { x: 50, y: 50 });
    expect(await state()).toEqual(['c 0']);
    await touch('touchEnd');
    await rest();
    expect(await state()).toEqual(['c 0']);
  });

  test('a flick changes one page a gesture, by its own animation, and tells nobody', async () => {
    await swipe({ type: 'parallax' });
    // Three moves to the left, yet only the first selects a page; otherwise c would show in the
    // end.
    await drag([-20, 0], [-60, 0], [-120, 0]);
    await touch('touchEnd');
    await rest();
    // No event follows the page in this list, unlike after a drag that turns.
    expect(await state()).toEqual(['b 0']);
  });

  test('a mouse drags pages, also by a picture, without clicking what lies under it', async () => {
    await swipe();
    await page.evaluate(() => {
      // Browsers let a picture be dragged by default, and such a drag would take the mouse moves
      // away from the gesture.
      const picture =
        "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' width='300' height='80'/%3E";
      nodeOf('a').insertAdjacentHTML('beforeend', `<img src="${picture}">`);
    });
    await page.mouse.move(200, 50);
    await page.mouse.down();
    await page.mouse.move(160, 50, { steps: 4 });
    expect(await state()).toEqual(['a -40', 'b 274']);
    await page.mouse.up();
    await rest();
    // 40 px are below 62.8, so a returns. The list holds no onClick either, although the button
    // went down and up over the page.
    expect(await state()).toEqual(['a 0']);
  });
});
