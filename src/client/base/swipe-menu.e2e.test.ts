/*
 * Drives the swipe menu in a real Chromium against a fake server that runs inside the page. The
 * tests share one browser page, and each starts by opening the list anew, so rows and menus begin
 * closed. Input goes in as mouse, touch, key or server commands; results come out as the row's
 * left edge, the number of menus in the document, and the events sent. The expectations rely on
 * each reading of the events holding just what came since the previous one, so some tests read
 * them once merely to drop them.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../test/setup/chromium.ts';
import { loadClient } from '../../../test/setup/client-browser.ts';

/** Rows of 50 px, each with two commands of 60 px behind it. */
function openList(more: object): void {
  // Runs in the page, where `open` calls it, so it can use its argument and the page's globals but
  // nothing else from this module.
  const server = new FakeServer();
  // The two commands spell their parts differently, short keys and long ones, so both ways of
  // naming them are drawn and reported.
  const commands = [
    { n: 'Edit', v: 'edit', s: 'width: 60px; padding: 0' },
    { name: 'Delete', code: 'del', style: 'width: 60px; padding: 0' },
  ];
  const row = (id: string) => ({
    id,
    class: 'Container',
    events: ['onClick'],
    style: { height: '50px', background: 'white' },
    children: [{ id: `${id}-menu`, class: 'SwipeMenu', commands, events: ['onSwipeSelected'], ...more }],
  });
  // Four rows of 50 px make 200 px in a list of 180 px, which leaves the room that the scroll test
  // needs.
  const style = { width: '300px', height: '180px', overflow: 'auto' };
  const children = ['a', 'b', 'c', 'd'].map(row);
  server.open({ id: 'list', class: 'Container', style, children });
}

describeInChromium('a swipe menu', () => {
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    browser = await launchChromium();
    // Without touch support in the context, `touchscreen.tap` would throw.
    page = await browser.newPage({ hasTouch: true });
    await loadClient(page, openList);
  });
  afterAll(() => browser.close());

  const open = (more: object = {}): Promise<void> => page.evaluate((given) => openList(given), more);
  const send = (obj: string, id: string, cnt: unknown): Promise<void> =>
    page.evaluate((command) => screenServer.send(command), { obj, id, cnt });
  const pause = (): Promise<void> => page.waitForTimeout(300);
  /** Drags the row by some px, slowly enough to be no swipe. */
  const drag = async (y: number, ...moves: [x: number, y: number][]): Promise<void> => {
    // Starting at 250 px leaves room for the longest drag, to 90 px, inside the list; leaving the
    // list would end the drag. Moves count from this start, not from the previous point, and the
    // button stays down until the caller lifts it.
    await page.mouse.move(250, y);
    await page.mouse.down();
    for (const [dx, dy] of moves) await page.mouse.move(250 + dx, y + dy, { steps: 8 });
  };
  const left = (id: string): Promise<number> =>
    page.evaluate((given) => Math.round(nodeOf(given).getBoundingClientRect().left), id);
  const menus = (): Promise<number> => page.evaluate(() => document.querySelectorAll('.swipe-menu').length);
  const settled = async (id: string, x: number): Promise<void> => {
    // The slide takes time, so this polls until the left edge is exactly at its end.
    await page.waitForFunction(([row, to]) => nodeOf(row).getBoundingClientRect().left === to, [
      id,
      x,
    ] as const);
  };
  /** The events of the menus. */
  const told = (): Promise<unknown[]> =>
    page.evaluate(() =>
      screenServer.events().map(({ id, content, bc }) => {
        // A property change is told by its bare value: true for opened, false for closed.
        if (id === 'chgProp') return (content as { value: unknown }).value;
        if (id !== 'animateSwipeMenu') return `${id} ${typeof content === 'string' ? content : ''}`.trim();
        const { start, end } = content as { start: number | null; end: number };
        // A slide that isn't marked for broadcast yields no text, so the expectations also check
        // `bc`. A null start stays "null": the other clients begin where their row stands.
        return bc && `${start && Math.round(start)} to ${end}`;
      }),
    );

  test('the row follows the finger and uncovers all commands, or goes back', async () => {
    await open();
    await drag(25, [-40, 0]);
    // The menu is 120 px wide, so 40 px is short of the half that keeps it open, and the row goes
    // back.
    expect([await left('a'), await menus()]).toEqual([-40, 1]);
    await page.mouse.up();
    await settled('a', 0);
    await page.waitForFunction(() => !document.querySelector('.swipe-menu'));
    expect(await told()).toEqual([true, '-40 to 0', false]);
    await drag(25, [-40, 0], [-160, 30]);
    // Beyond 120 px the row follows at half speed: (-160 - 120) / 2 = -140. The 30 px downwards
    // don't matter, as the menu is already opening by then.
    expect(await left('a')).toBe(-140);
    await page.mouse.up();
    await settled('a', -120);
    expect(await told()).toEqual([true, '-140 to -120']);

    await page.mouse.click(100, 75); // on another row
    await settled('a', 0);
    expect(await told()).toEqual(['null to 0', false]);
  });

  test('a command is told once, and closes the menu', async () => {
    await open();
    await drag(75, [-100, 0]);
    await page.mouse.up();
    await settled('b', -120);
    await told();
    // With the row at -120, Delete covers 240 to 300 px. The menu is still in the page while it
    // closes, so the second click reaches the command too and must be dropped.
    await page.mouse.dblclick(270, 75);
    expect(await told()).toEqual(['onSwipeSelected del', 'null to 0', false]);
  });

  test('scrolling closes it, and a scroll does not open it', async () => {
    await open();
    // Going down 30 px first makes the vertical way exceed the 10 px allowed, so the later move to
    // the left can't open the menu.
    await drag(75, [0, 30], [-100, 30]);
    await page.mouse.up();
    expect([await menus(), await told()]).toEqual([0, []]);
    await pause();
    await drag(75, [-100, 0]);
    await page.mouse.up();
    await page.evaluate(() => void (nodeOf('list').scrollTop = 10));
    await page.waitForFunction(() => !document.querySelector('.swipe-menu'));
    // Only the last event is compared, since the slides before it are not the point here.
    expect((await told()).at(-1)).toBe(false);
  });

  test('the server side opens, closes and forbids it, and hears nothing back', async () => {
    await open({ swipeMenuOpen: true });
    // The definition can't open the menu: the property is ignored until the build is done.
    expect(await menus()).toBe(0);
    const position = (): Promise<string> => page.evaluate(() => getComputedStyle(nodeOf('list')).position);
    await send('c-menu', 'updateElement', { swipeMenuOpen: true });
    // Opened by the server, the menu lies behind a row that stays at 0. The list becomes
    // `relative` to hold it, and gets its old position back on closing.
    expect([await menus(), await left('c'), await position()]).toEqual([1, 0, 'relative']);
    const place = await page.evaluate(() => nodeOf('c-menu').getBoundingClientRect().toJSON() as DOMRect);
    expect(place).toMatchObject({ top: 100, height: 50, width: 120 });
    await send('c-menu', 'updateElement', { swipeMenuOpen: false });
    await page.waitForFunction(() => !document.querySelector('.swipe-menu'));
    expect([await told(), await position()]).toEqual([[], 'static']);
    await send('c-menu', 'updateElement', { visible: false });
    await send('c-menu', 'updateElement', { swipeMenuOpen: true });
    await pause();
    await drag(125, [-100, 0]);
    await page.mouse.up();
    // The press and release fall on the same row, so its own click may be told; the menu must add
    // nothing.
    expect([await menus(), (await told()).filter((event) => event !== 'onClick')]).toEqual([0, []]);
  });

  test('a tap elsewhere only closes it, and the next one counts again', async () => {
    await open();
    await send('c-menu', 'updateElement', { swipeMenuOpen: true });
    const heard: unknown[] = [];
    for (let tap = 0; tap < 2; tap++) {
      await page.touchscreen.tap(100, 25);
      await page.waitForFunction(() => !document.querySelector('.swipe-menu'));
      // Gives a click that comes late the time to show up in the events.
      await pause();
      heard.push(await told());
    }
    expect(heard).toEqual([['null to 0', false], ['onClick']]);
  });

  test('the keyboard reaches the commands', async () => {
    await open();
    await page.focus('#b');
    await page.keyboard.press('ArrowLeft');
    await settled('b', -120);
    await told();
    // Opening by key puts the focus on the first command, so one Tab leads to Delete.
    for (const key of ['Tab', 'Enter']) await page.keyboard.press(key);
    expect(await told()).toEqual(['onSwipeSelected del', 'null to 0', false]);
    // The focus has to return to the row, or it would be lost with the removed menu.
    expect(await page.evaluate(() => document.activeElement!.id)).toBe('b');
    await page.waitForFunction(() => !document.querySelector('.swipe-menu'));
  });

  test('a quick swipe stands for the default command', async () => {
    await open({ default: 'Delete' });
    await page.evaluate(() => {
      const way = [
        ['mousedown', 250],
        ['mousemove', 200],
        ['mousemove', 150],
        ['mouseup', 150],
      ] as const;
      for (const [type, clientX] of way) {
        // Sent in one go, the events make 100 px to the left fast enough for a swipe. The default
        // is found by its name, "Delete", and told by its code, "del".
        nodeOf('a').dispatchEvent(new MouseEvent(type, { bubbles: true, clientX, clientY: 25 }));
      }
    });
    // The same moves can also count as a drag, so other events may stand beside this one.
    expect(await told()).toContain('onSwipeSelected del');
  });

  test('what another client does with a row happens here too, and nothing else that it sends', async () => {
    await open();
    const state = (x: number, more: object = {}) => ({
      style_transform: `translate3d(${x}px, 0px, 0px)`,
      ...more,
    });
    const slide = { segments: [{ to: state(-70, { innerHTML: 'x' }) }], finalState: { innerHTML: 'x' } };
    await send('d-menu', 'animateSwipeMenu', { ...slide, clid: '123456' });
    await send('d-menu', 'animateSwipeMenu', { ...slide, clid: '1', targetId: 'list' });
    await pause();
    // Neither slide is played: one carries this client's own id, the other names another element
    // as its target.
    expect(await left('d')).toBe(0);
    await send('d-menu', 'animateSwipeMenu', { ...slide, clid: '1', targetId: 'd' });
    await settled('d', -70);
    // Goes past the 500 ms of the slide, when a final state would have been applied; the row must
    // still have no text.
    await page.evaluate(() => passTime(600));
    expect(await page.evaluate(() => nodeOf('d').textContent)).toBe('');
  });
});
