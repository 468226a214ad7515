/*
 * Drives a container with a touch scroller in Chromium, against a fake server, and checks where
 * its content stands and which events it sends. The tests share one page: show closes the view of
 * the test before, opens a new list and throws away the events so far. Reading the events empties
 * the log, so told gives what came since the last reading. Places are measured from the top of the
 * page, where the list begins.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../../test/setup/chromium.ts';
import type {} from '../../../../test/setup/client-page.ts';
import { cameToRest, swipe } from '../../../../test/setup/gestures.ts';
import { openWrapperPage } from '../../../../test/setup/wrapper-page.ts';
import type { ElementConfig } from '../../../shared/wire/element-config.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';

describeInChromium('a container with a touch scroller', () => {
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    browser = await launchChromium();
    page = await openWrapperPage(browser, ['ScrollContainer']);
  });
  // The browser is missing if the launch failed.
  afterAll(() => browser?.close());

  /** Shows a list of 400 px with rows of 50 px, and waits until its scroller is there. */
  const show = (rows: number, properties: object, headers: object[] = []): Promise<void> =>
    page.evaluate(
      async ([count, given, first]) => {
        // Before the first list there may be no frame or view to close.
        Client.mainFrame?.views.at(-1)?.close();
        // In a list of records the first row gets no number and can serve as template; row1 is
        // record 0, row2 is record 1.
        new FakeServer().open({
          id: 'list',
          c: 'ScrollContainer',
          d: true,
          s: { height: '400px' },
          ...given,
          children: [
            ...first,
            ...Array.from({ length: count }, (_, at) => ({
              id: `row${at}`,
              c: 'Container',
              n: 'row',
              d: true,
              s: { height: '50px' },
              ...('rowCount' in given && at && { rownum: at - 1 }),
            })),
          ],
        } as ElementConfig);
        // The scroller starts a turn after the widget, and the header is scrolled away a turn
        // after that.
        await passTime(20);
        screenServer.events();
      },
      [rows, properties, headers] as const,
    );
  const send = (...commands: UiCommand[]): Promise<void> =>
    page.evaluate((all) => screenServer.send(...all), commands);
  // Calls an operation of the list as the server would, with its arguments as params.
  const ask = (id: string, ...params: unknown[]): Promise<void> => send({ obj: 'list', id, cnt: { params } });
  const topOf = (id: string): Promise<number> =>
    page.evaluate((at) => Math.round(nodeOf(at).getBoundingClientRect().top), id);
  const told = (): Promise<string[]> => page.evaluate(() => screenServer.events().map(({ id }) => id));

  const header = (className: string): object => ({
    id: className,
    c: 'Container',
    cn: className,
    d: true,
    s: { height: '60px' },
  });

  test('is pulled once for new data, and keeps its header until they have come', async () => {
    const headers = [header('pulltemplate'), header('revealtemplate')];
    await show(2, { events: ['onPullRefresh'] }, headers);
    // The pull header waits above the frame, and the reveal header has been scrolled out by its
    // own 60 px, so the first row is at the top.
    expect([await topOf('pulltemplate'), await topOf('revealtemplate'), await topOf('row0')]).toEqual([
      -60, -60, 0,
    ]);
    // The finger goes down by 530 px, far beyond the offset of 60 at which new data are asked for.
    const places = [20, 60, 150, 250, 350, 450, 550].map((y): [number, number] => [50, y]);
    await swipe(page, places, 20);
    // Many moves lie beyond that offset, yet only the step into "refreshing" sends the event.
    expect(await told()).toEqual(['onPullRefresh']);
    await page.evaluate(() => untilTrue(() => nodeOf('revealtemplate').getBoundingClientRect().top === 0));
    await cameToRest(page);
    // The list is at rest but no data have come, so the header must still be there.
    expect(await topOf('pulltemplate')).toBe(0);
    await ask('hidePullTemplate');
    await cameToRest(page);
    expect([await topOf('pulltemplate'), await told()]).toEqual([-60, []]);
  });

  test('tells where a finger has moved it, and its rows feel no click', async () => {
    await show(40, { events: ['onScroll', 'onClick'] });
    await swipe(page, [[50, 350], [50, 300], [50, 200]], 120); // prettier-ignore
    await page.evaluate(() => passTime(50));
    const events = await told();
    // The first report tells both offsets, since neither was told before, even though the left one
    // is 0.
    expect(events.slice(0, 3)).toEqual(['chgProp', 'chgProp', 'onScroll']);
    expect(events).not.toContain('onClick');
    expect(await topOf('row0')).toBeLessThan(-80);
  });

  test('is moved by its bar', async () => {
    await show(40, { showScrollbar: true });
    const bar = (await page.locator('.iScrollIndicator').boundingBox())!;
    await page.mouse.move(bar.x + 2, bar.y + 10);
    await page.mouse.down();
    await page.mouse.move(bar.x + 2, bar.y + 50, { steps: 4 });
    await page.mouse.up();
    // The 2000 px of rows are five times the frame, so 40 px of the bar move the content by about
    // 200.
    expect(await topOf('row0')).toBeCloseTo(-200, -1);
  });

  test('goes where the server, the keyboard and the focus want it', async () => {
    // Without a duration a new position is reached at once and can be measured.
    await show(40, { scrollDuration: 0 });
    await send({ obj: 'list', id: 'updateElement', cnt: { scrollTop: 500 } });
    expect(await topOf('row10')).toBe(0);
    await send({ obj: 'list', id: 'updateElement', cnt: { scrollTop: 300 } });
    // Row 10 begins at 500 px, which is 200 below an offset of 300.
    expect(await topOf('row10')).toBe(200);
    // From an offset of 300, row 30 (1500 to 1550 px) comes in at the bottom edge, at 350, with
    // the offset now 1150. Row 25 is then in view at 100 and nothing moves. Row 2 lies above and
    // comes to the top.
    for (const [position, top] of [
      [30, 350],
      [25, 100],
      [2, 0],
    ] as const) {
      // prettier-ignore
      await send({ obj: 'list', id: 'updateElement', cnt: { position } });
      await page.evaluate(() => passTime(20));
      expect(await topOf(`row${position}`)).toBe(top);
    }
    await page.evaluate(() => nodeOf('list').focus());
    await page.keyboard.press('End');
    // The last row begins at 1950 px and the content can go up by 1600, which leaves 350.
    expect(await topOf('row39')).toBeCloseTo(350, -1);
    // From the end of the list, row 5 lies above the frame and row 30, after that, below it: the
    // first is brought in by showFocused, the other by the page's own scrolling.
    for (const id of ['row5', 'row30']) {
      await page.evaluate((at) => {
        nodeOf(at).tabIndex = 0;
        nodeOf(at).focus();
      }, id);
      await page.evaluate(() => passTime(20));
      const top = await topOf(id);
      expect(top >= 0 && top <= 350).toBe(true);
      // The frame's own offset is handed to the scroller and must be back at 0.
      expect(await page.evaluate(() => nodeOf('list').scrollTop)).toBe(0);
    }
  });

  test('asks for the records of a long list that come into view, below its header', async () => {
    await show(3, { rowCount: 1000 }, [header('pulltemplate'), header('revealtemplate')]);
    // Rows get their translate when the list has put them in their places.
    await page.evaluate(() => untilTrue(() => elementOf('list').rowCount && nodeOf('row1').style.translate));
    expect([await topOf('row1'), await topOf('row2')]).toEqual([0, 50]);
    await page.mouse.move(50, 100);
    // Farther than the list is long, so it ends at the last record.
    await page.mouse.wheel(0, 60_000);
    await page.evaluate(() => passTime(50));
    const asked = await page.evaluate(() =>
      screenServer.events().findLast(({ id }) => id === 'onMissingRecord'),
    );
    expect(asked!.content).toMatchObject({ end: 1000 });
    const end = await page.evaluate(() => (nodeOf('list').firstElementChild as HTMLElement).offsetHeight);
    // 1000 records of 50 px and the header of 60.
    expect(end).toBe(50_060);
  });

  test('asks once for the next page of rows, near the end of those that are there', async () => {
    await show(20, {});
    await send({ obj: 'list', id: 'updateElement', cnt: { moreRows: 1 } });
    await page.evaluate(() => passTime(50));
    // At least 600 px are left below the frame, more than the half frame of 200 at which the next
    // page is asked for.
    expect(await told()).toEqual([]);
    await page.mouse.move(50, 100);
    // Two turns of the wheel near the end, to show that the second asks for nothing more.
    for (const way of [450, 100]) await page.mouse.wheel(0, way);
    await page.evaluate(() => untilTrue(() => screenServer.received.length));
    expect(await told()).toEqual(['chgProp', 'onNextPage']);
    expect(await page.evaluate(() => nodeOf('list').firstElementChild!.lastElementChild!.className)).toBe(
      'more-rows',
    );
  });

  test('turns pages that stand side by side', async () => {
    const pages = ['a', 'b', 'c'].map((id) => ({
      id,
      c: 'Container',
      d: true,
      s: { flex: '0 0 100%' },
      t: id,
    }));
    const row = { id: 'row', c: 'Container', d: true, s: { display: 'flex' }, children: pages };
    // Direction 2 scrolls sideways only, and snap gives the scroller its pages.
    await show(0, { scrollDirection: 2, snap: true }, [row]);
    const turnsTo = (id: string): Promise<void> =>
      page.evaluate((at) => untilTrue(() => nodeOf(at).getBoundingClientRect().left === 0), id);
    await ask('nextPage');
    await turnsTo('b');
    // Pages count from 0, so 2 is the third.
    await ask('goToPage', 2, 0);
    await turnsTo('c');
  });

  test('leaves nothing behind', async () => {
    await show(40, {});
    await swipe(page, [[50, 350], [50, 200], [50, 100]], 10); // prettier-ignore
    const moves = await page.evaluate(async () => {
      // Held in a variable, because the node leaves the page when the view closes.
      const content = nodeOf('list').firstElementChild as HTMLElement;
      Client.mainFrame.views[0]!.close();
      const place = content.style.transform;
      await passTime(50);
      // A place that stays the same shows that the swipe's movement ended with the widget.
      return [place === content.style.transform, document.getElementById('app-ui')!.innerHTML];
    });
    expect(moves).toEqual([true, '']);
  });
});
