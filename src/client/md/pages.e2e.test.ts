/*
 * Runs whole screens of the family in one Chromium page and checks what a user would see, press
 * and leave behind. The tests share that page: `open` closes the screen before it and starts a new
 * list of page errors, `update` and `screenServer.send` play the server's part, and `shown` reads
 * which of the two rides panels is visible. Several tests end with `left`, which closes the screen
 * and returns what remains of it. The order matters at the end, where the editor is installed for
 * good.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../test/setup/chromium.ts';
import { openMdPage } from '../../../test/setup/md-browser.ts';
import type {} from '../../../test/setup/md-page.ts';
import type { ElementConfig } from '../../shared/wire/element-config.ts';

/**
 * The id serves as the text too, so a tab can be found by either.
 */
const link = (id: string, more = {}): ElementConfig => ({ id, c: 'MDLink', innerText: id, ...more });

/**
 * Tabs and sections pair up in order: `one` opens `next` and `two` opens `past`. The text
 * `between` comes first in the content but is no section, so it must not take a tab.
 */
const layout: ElementConfig = {
  id: 'layout',
  c: 'MDLayout',
  fixedHeader: true,
  children: [
    {
      id: 'header',
      c: 'MDHeader',
      children: [
        { id: 'bar', c: 'MDHeaderRow', tabBar: true, ripple: true, children: [link('one'), link('two')] },
      ],
    },
    { id: 'drawer', c: 'MDDrawer', children: [link('home')] },
    {
      id: 'main',
      c: 'MDContent',
      type: 'main',
      children: [
        { id: 'between', c: 'MDText', innerText: 'All rides' },
        { id: 'next', c: 'MDContent', type: 'section', default: true, innerText: 'Next ride' },
        { id: 'past', c: 'MDContent', type: 'section', layout: 'vertical', innerText: 'Past rides' },
      ],
    },
  ],
};

/**
 * Differs from the layout where it counts: the second panel is the default, one tab has an address
 * of its own, and the panel `other` has no tab.
 */
const tabs: ElementConfig = {
  id: 'tabs',
  c: 'MDTab',
  ripple: true,
  children: [
    { id: 'bar', c: 'MDTabBar', children: [link('one'), link('two'), link('far', { href: '#elsewhere' })] },
    { id: 'next', c: 'MDTabPanel', innerText: 'Next ride' },
    { id: 'past', c: 'MDTabPanel', default: true, layout: 'vertical', innerText: 'Past rides' },
    { id: 'other', c: 'MDTabPanel', innerText: 'Others' },
  ],
};

describeInChromium('pages of the material family', () => {
  let browser: Browser;
  let page: Page;
  let failures: string[];

  beforeAll(async () => {
    browser = await launchChromium();
    page = await openMdPage(browser);
    // The handler looks up `failures` at each error, so it fills whichever list `open` made last.
    page.on('pageerror', ({ message }) => failures.push(message));
  });
  // If the launch failed, there is no browser to close.
  afterAll(() => browser?.close());

  // The list is emptied before the old screen closes, so an error while closing that one counts
  // for the new test. The elements reach the page as serialised copies; nothing done there can
  // change the constants above.
  const open = async (...elements: ElementConfig[]): Promise<void> => {
    failures = [];
    await page.evaluate((all) => {
      Client.mainFrame?.views[0]?.close();
      new FakeServer().open(...all);
    }, elements);
  };
  const update = (obj: string, cnt: object): Promise<void> =>
    page.evaluate((command) => screenServer.send(command), { obj, id: 'updateElement', cnt });
  // The order is `next`, then `past`. `isVisible` answers at once without waiting, and a text that
  // is not in the page gives false.
  const shown = (): Promise<boolean[]> =>
    Promise.all(['Next ride', 'Past rides'].map((text) => page.getByText(text).isVisible()));
  // Closes the screen, so it has to come after all other checks of it. An empty string means that
  // the widgets took every node with them, wrappers included.
  const left = (): Promise<string> =>
    page.evaluate(() => {
      Client.mainFrame.views[0]!.close();
      return document.getElementById('app-ui')!.innerHTML;
    });

  // Each row gives a name, the screen, the id of its outer widget, and what is shown before any
  // press.
  test.each([
    ['a layout', layout, 'layout', [true, false]],
    ['a box of tabs', tabs, 'tabs', [false, true]],
  ])('%s shows one panel at a time, whatever changes around it', async (_, screen, box, first) => {
    await open(screen);
    expect(await shown()).toEqual(first);
    await page.getByText('two', { exact: true }).click();
    expect(await shown()).toEqual([false, true]);
    // `next` and `past` are both told that they are the default, after the user has chosen `two`.
    // The choice must outlast that: a default counts only while a widget is being made.
    for (const id of [box, 'bar', 'two', 'next', 'past']) await update(id, { shadow: 4, default: true });
    expect(await shown()).toEqual([false, true]);
    expect(await page.locator('#two').getAttribute('class')).toContain('is-active');
    // The panel has a vertical layout, so showing it must bring back `flex` and not a plain block.
    expect(await page.evaluate(() => getComputedStyle(nodeOf('past')).display)).toBe('flex');

    // `left` is awaited before `failures` is read, so errors raised by closing are in the list as
    // well.
    expect([await left(), failures]).toEqual(['', []]);
  });

  test('only a tab without an address gets that of a panel', async () => {
    await open(tabs);
    const addresses = await page
      .locator('a')
      .evaluateAll((all) => all.map((one) => one.getAttribute('href')));
    // The two tabs without an address get those of the first two panels. The third tab keeps its
    // own, though a third panel would be there for it.
    expect(addresses).toEqual(['#onext', '#opast', '#elsewhere']);
  });

  test.each([layout, tabs])('a tab whose panel has gone leaves the others as they are', async (screen) => {
    await open(screen);
    // The parent is looked up because it differs: `main` in the layout, `tabs` in the box.
    await page.evaluate(() => {
      nodeOf('one').click();
      const { id } = elementOf('past').parent;
      screenServer.send({ obj: id, id: 'removeChild', cnt: { id: 'past' } });
    });
    await page.getByText('two', { exact: true }).click();
    // Pressing `two` has nothing to open now, so `next` stays and no error is thrown.
    expect([await shown(), failures]).toEqual([[true, false], []]);
  });

  test('tabs in a panel choose among their own, and what they show gets its size', async () => {
    const text: ElementConfig = {
      id: 'text',
      c: 'Input',
      type: 'textarea',
      style: { height: 'auto' },
      value: '1\n2\n3\n4',
    };
    const inner: ElementConfig = {
      id: 'inner',
      c: 'MDTab',
      children: [
        { id: 'inner-bar', c: 'MDTabBar', children: [link('three'), link('four')] },
        { id: 'short', c: 'MDTabPanel', default: true },
        { id: 'long', c: 'MDTabPanel', children: [text] },
      ],
    };
    // The inner tabs go into `next`, which is hidden at first because `past` is the default. The
    // text area therefore starts out inside two hidden panels.
    const [bar, next, ...rest] = tabs.children as ElementConfig[];
    await open({ ...tabs, children: [bar!, { ...next!, children: [inner] }, ...rest] });
    await page.getByText('one', { exact: true }).click();
    await page.getByText('four').click();
    // The press on `four` must change the inner panels alone; the outer choice stays with `next`.
    expect(await shown()).toEqual([true, false]);
    // The first condition rules out a hidden node, where both heights are 0 and the second would
    // hold by itself. Otherwise the four lines must fit without scrolling.
    const isWhole = (): Promise<boolean> =>
      page
        .locator('#text')
        .evaluate((node) => node.clientHeight > 0 && node.clientHeight >= node.scrollHeight);
    await expect.poll(isWhole).toBe(true);
  });

  test('a drawer opens for the server side and closes with a press beside it', async () => {
    await open(layout);
    const home = page.getByText('home');
    // A closed drawer may still count as visible while it stands beyond the left edge, so its
    // position is checked too.
    const isOpen = (): Promise<boolean> =>
      home.evaluate(
        (node) =>
          node.checkVisibility({ visibilityProperty: true }) && node.getBoundingClientRect().left >= 0,
      );
    await page.evaluate(() => screenServer.send({ obj: 'drawer', id: 'show', cnt: { params: [true] } }));
    await expect.poll(isOpen).toBe(true);
    // An update while the drawer is open must not keep the next press from closing it.
    await update('drawer', { backColor: 'teal' });
    // The point has to lie to the right of the open drawer.
    await page.mouse.click(380, 400);
    await expect.poll(isOpen).toBe(false);
    // Playwright rejects a press when several nodes match, so this also requires that the page has
    // one button.
    await page.getByRole('button').click();
    await expect.poll(isOpen).toBe(true);
    await page.evaluate(() => screenServer.send({ obj: 'drawer', id: 'show', cnt: { params: [false] } }));
    await expect.poll(isOpen).toBe(false);
    await page.getByRole('button').click();
    await expect.poll(isOpen).toBe(true);
    await page.keyboard.press('Escape');
    await expect.poll(isOpen).toBe(false);
    await page.getByText('two', { exact: true }).click(); // nothing lies over the page
    expect(await shown()).toEqual([false, true]);
    // The drawer's button belongs in the header only while that is fixed: one there at first, none
    // after `false`, one again after `true`.
    const inHeader = (): Promise<number> => page.locator('header').getByRole('button').count();
    const places = [await inHeader()];
    for (const fixedHeader of [false, true]) {
      await update('layout', { fixedHeader });
      places.push(await inHeader());
    }
    expect(places).toEqual([1, 0, 1]);
  });

  // The default panel must appear with the layout, although nothing could be seen or measured when
  // it was made.
  test('a layout that was hidden when it was made can be shown, and hidden again', async () => {
    await open({ ...layout, visible: false });
    expect(await shown()).toEqual([false, false]);
    await update('layout', { visible: true });
    expect(await shown()).toEqual([true, false]);
    await update('layout', { visible: false });
    expect(await shown()).toEqual([false, false]);
  });

  test('tabs that were hidden can be shown, get neighbours, and go without a trace', async () => {
    // `Object.assign` below writes into a nested row, so the copy keeps `layout` intact for the
    // tests that follow.
    const [header, ...rest] = structuredClone(layout.children) as ElementConfig[];
    // Wide enough for the tabs to overflow their bar, which is what makes the button on the right
    // active.
    const wide = link('wide', { style: { minWidth: '400px' } });
    Object.assign(header!.children![0]!, { visible: false, children: [link('one'), wide] });
    await open({ ...layout, children: [header!, ...rest] });
    const band = page.locator('.mdl-layout__tab-bar-container');
    expect(await band.isVisible()).toBe(false);
    await update('bar', { visible: true });
    expect([await band.isVisible(), await page.getByText('one').isVisible()]).toEqual([true, true]);
    await page.locator('.mdl-layout__tab-bar-right-button.is-active').waitFor(); // it scrolls to the rest
    const child: ElementConfig = { id: 'title', c: 'MDHeaderRow', innerText: 'Rides' };
    await page.evaluate((cnt) => screenServer.send({ obj: 'header', id: 'insertBefore', cnt }), {
      child,
      sib: 'bar',
    });
    // The bar it is put before lies in the band, not directly in the header. The new row must land
    // beside the band, not inside it.
    expect(await page.evaluate(() => nodeOf('title').parentElement === nodeOf('header'))).toBe(true);
    await page.evaluate(() => screenServer.send({ obj: 'header', id: 'removeChild', cnt: { id: 'bar' } }));
    // The band is made around the bar, so it has to go with it.
    expect(await band.count()).toBe(0);
  });

  test('a layout that lacks what its properties ask for is told to the server, and shows the rest', async () => {
    const [header] = layout.children as ElementConfig[];
    await open(
      { id: 'layout', c: 'MDLayout', children: [header!] },
      { id: 'text', c: 'MDText', innerText: 'Rest' },
    );
    expect(await page.getByText('Rest').isVisible()).toBe(true);
    // The whole list is compared: one report, and no second one.
    expect(await page.evaluate(() => screenServer.events().map(({ id }) => id))).toEqual([
      'onUpdateElementError',
    ]);
    expect(await left()).toBe('');
  });

  test('rows of a table are chosen, one by one or all; other kinds of node keep what they hold', async () => {
    const row = (id: string): ElementConfig => ({
      id,
      c: 'MDTableRow',
      children: [{ id: `${id}-cell`, c: 'MDTableCell', innerText: id }],
    });
    await open({
      id: 'table',
      c: 'MDDataTable',
      selectable: true,
      children: [
        { id: 'head', c: 'MDTableSection', type: 'head', children: [row('title')] },
        { id: 'body', c: 'MDTableSection', type: 'body', children: [row('lake'), row('valley')] },
        { id: 'foot', c: 'MDTableSection', type: 'foot', children: [row('sum')] },
      ],
    });
    // A row that arrives later must get a box like the others.
    await page.evaluate((cnt) => screenServer.send({ obj: 'body', id: 'insertBefore', cnt }), {
      child: row('hill'),
    });
    const chosen = (): Promise<string[]> => page.locator('tr.is-selected').allInnerTexts();
    const boxes = page.locator('label');
    // The first label is that of the head, so index 1 is the first row of the body.
    await boxes.nth(1).click();
    expect(await chosen()).toHaveLength(1);
    await boxes.first().click();
    // The box in the head chooses the three rows of the body, the inserted one among them, but not
    // the sum in the foot.
    expect(await chosen()).toHaveLength(3);
    await update('body', { type: 'foot' });
    const nodes = await page.locator('table *[id]').evaluateAll((all) => all.map(({ tagName }) => tagName));
    // Cells with boxes have no id and are not listed. The former body is now a TFOOT with its
    // three rows still in it.
    expect(nodes.join(' ')).toBe('THEAD TR TH TFOOT TR TD TR TD TR TD TFOOT TR TD');
    const cells = (): Promise<number> => page.locator('th, td').count();
    const widths = [await cells()];
    for (const selectable of [false, true]) {
      await update('table', { selectable });
      widths.push(await cells());
    }
    // Five rows with one cell each make 5; a box in every row makes 10.
    expect(widths).toEqual([10, 5, 10]);
    expect([await left(), failures]).toEqual(['', []]);
  });

  test('the keyboard still presses a part of a card whose text changes', async () => {
    const children = [{ id: 'join', c: 'MDButton', innerText: 'Join' }];
    await open({ id: 'it', c: 'MDCardSection', events: ['onClick'], innerText: 'Today', children });
    await update('it', { innerText: 'Tomorrow' });
    expect(await page.getByRole('button').count()).toBe(1);
  });

  // Each row gives the class, what it is made with, what changes later, and the words that must be
  // left. A 0 for `cols` gives no word, and an emptied badge takes its word away.
  test.each<[string, object, object, string]>([
    [
      'MDCell',
      { cols: 0, phoneCols: 4 },
      { hidePhone: true },
      'mdl-cell mdl-cell--4-col-phone mdl-cell--hide-phone',
    ],
    ['MDHeaderRow', { tabBar: true, shadow: 2 }, { tabBar: false }, 'mdl-layout__header-row mdl-shadow--2dp'],
    ['MDText', { type: 'icon', badge: 3 }, { badge: '' }, 'material-icons'],
    ['MDText', { type: 'title' }, { type: 'h4', className: 'mine' }, 'mine'],
    ['MDCard', { layout: 'horizontal' }, { shadow: 8 }, 'mdl-card mdl-shadow--8dp container-horizontal'],
  ])('%s %j, then %j', async (c, first, later, classes) => {
    await open({ id: 'it', c, ...first });
    await update('it', later);
    // Spaces are evened out, but the order of the words counts.
    expect(await page.evaluate(() => nodeOf('it').className.replaceAll(/ +/g, ' ').trim())).toBe(classes);
  });

  test('screens that were closed stay in no memory', async () => {
    // Closes the screen of the test before, so that its nodes are not part of the count to compare
    // with.
    await open();
    const session = await page.context().newCDPSession(page);
    const nodes = async (): Promise<number> => {
      // Nodes that nothing refers to would still be counted until they are collected.
      await session.send('HeapProfiler.collectGarbage');
      return (await session.send('Memory.getDOMCounters')).nodes;
    };
    const before = await nodes();
    await page.evaluate(
      (screens) => {
        // Twenty rounds of two screens are 40. Each gets its own copy, so no opening can affect
        // the next through a shared object.
        for (const screen of Array.from({ length: 20 }, () => screens).flat()) {
          screenServer.open(structuredClone(screen));
          Client.mainFrame.views.at(-1)!.close();
        }
      },
      [layout, tabs],
    );
    // The margin is below the 40 screens, so even a single node kept by each would exceed it.
    await expect.poll(nodes).toBeLessThan(before + 20);
  });

  // The editor stays in the page, so this is the last.
  test.each([layout, tabs])(
    'tabs find their panels while a screen is designed, and afterwards',
    async (screen) => {
      const edit = (isEditing: boolean): Promise<void> =>
        page.evaluate(
          (on) => (Client.mainFrame as any).setEditMode(on, { appCmd() {}, onOpenView() {} }),
          isEditing,
        );
      // Calls the node's own `click`, which reaches the tab whatever lies over it.
      const press = (tab: string): Promise<void> => page.evaluate((id) => nodeOf(id).click(), tab);
      await page.evaluate(() => installEditor());
      await open(screen);
      await edit(true);
      await press('one');
      expect(await shown()).toEqual([true, false]);

      // The screen is made anew while editing is on, since building it then is a case apart from
      // switching to editing later. The replaced `onResize` leaves a mark that can be read from
      // outside.
      await page.evaluate((again) => {
        Client.mainFrame.views[0]!.close();
        screenServer.open(again);
        elementOf('next').onResize = () => void (nodeOf('next').title = 'arranged');
      }, screen);
      await press('two');
      await press('one');
      // The mark shows that the panel was told to arrange what it holds, not merely made visible.
      expect([await shown(), await page.evaluate(() => nodeOf('next').title)]).toEqual([
        [true, false],
        'arranged',
      ]);
      await edit(false);
      await press('two');
      expect([await shown(), failures]).toEqual([[false, true], []]);
    },
  );
});
