/*
 * Drives the widgets in a real Chromium page and reads back what a user or the server would get:
 * classes, texts, sizes and events. Screens are built from plain configurations, then changed by
 * commands sent as the server sends them, or by mouse and keyboard. The tests share one page, so
 * each begins by opening a screen of its own.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../test/setup/chromium.ts';
import { openMdPage } from '../../../test/setup/md-browser.ts';
import type {} from '../../../test/setup/md-page.ts';
import type { ElementConfig } from '../../shared/wire/element-config.ts';

describeInChromium('lists, menus, footers and messages of the material family', () => {
  let browser: Browser;
  let page: Page;
  // Errors thrown in the page gather here and fail a test only if it looks at them. The listener
  // pushes into whatever array the variable holds, so each test can start with a new one.
  let failures: string[];

  beforeAll(async () => {
    browser = await launchChromium();
    page = await openMdPage(browser);
    page.on('pageerror', ({ message }) => failures.push(message));
  });
  beforeEach(() => void (failures = []));
  // If the launch fails there is no browser to close, but this still runs.
  afterAll(() => browser?.close());

  // The function runs in the page, so it can use the page's globals and its argument, but nothing
  // from this file. The first open view is closed before a new server opens the next screen.
  const open = (...elements: ElementConfig[]): Promise<void> =>
    page.evaluate((all) => {
      Client.mainFrame.views[0]?.close();
      new FakeServer().open(...all);
    }, elements);
  const send = (obj: string, id: string, cnt?: unknown): Promise<void> =>
    page.evaluate((command) => screenServer.send(command), { obj, id, cnt });
  const update = (obj: string, cnt: object): Promise<void> => send(obj, 'updateElement', cnt);
  const classes = (id: string): Promise<string> => page.evaluate((it) => nodeOf(it).className.trim(), id);
  // Reading the events also takes them away. A call whose result is dropped therefore clears
  // earlier presses, so that the next one lists just what came after.
  const told = (): Promise<unknown[]> =>
    page.evaluate(() => screenServer.events().map(({ obj, id }) => `${obj} ${id}`));

  // Each row holds a widget, its first properties, a later update and the full class text expected
  // then. As the whole text is compared, a class left over from the first state fails too: rows 2
  // and then 4 must lose the two-line class. What the update does not mention must stay, as
  // is-active does when a spinner gets singleColor.
  test.each<[string, object, object, string]>([
    ['MDListItem', { rows: 2 }, { rows: 4 }, 'mdl-list__item'],
    ['MDListItem', {}, { rows: 3 }, 'mdl-list__item mdl-list__item--three-line'],
    ['MDListContent', {}, { shadow: 2 }, 'mdl-list__item-primary-content mdl-shadow--2dp'],
    ['MDListContent', { type: 'text' }, { type: 'info' }, 'mdl-list__item-secondary-info'],
    ['MDListContent', { type: 'secondary' }, { type: 'sub-title' }, 'mdl-list__item-sub-title'],
    ['MDListIcon', { icon: 'star' }, {}, 'material-icons mdl-list__item-icon'],
    ['MDListIcon', {}, { type: 'avatar' }, 'material-icons mdl-list__item-avatar'],
    ['MDFooterLinkList', {}, {}, 'mdl--footer__link-list'],
    [
      'MDProgress',
      { indeterminate: true },
      { indeterminate: false },
      'mdl-progress mdl-js-progress is-upgraded',
    ],
    [
      'MDSpinner',
      { active: true },
      { singleColor: true },
      'mdl-spinner mdl-js-spinner mdl-spinner--single-color is-active is-upgraded',
    ],
    ['MDSpinner', { active: true }, { active: false }, 'mdl-spinner mdl-js-spinner is-upgraded'],
  ])('%s %j, then %j', async (c, first, later, expected) => {
    await open({ id: 'it', c, ...first });
    await update('it', later);
    expect(await classes('it')).toBe(expected);
  });

  test('the parts of a footer follow its kind', async () => {
    const link = (id: string, more = {}): ElementConfig => ({
      id,
      c: 'MDFooterLink',
      innerText: id,
      ...more,
    });
    // The kind stands at the footer alone, and the parts take it from there at any depth: the list
    // becomes mdl-mega-footer__link-list, while one without a footer, in the table above, has an
    // empty kind in its class.
    await open({
      id: 'footer',
      c: 'MDFooter',
      type: 'mega',
      children: [
        {
          id: 'top',
          c: 'MDFooterSection',
          type: 'top',
          children: [
            {
              id: 'left',
              c: 'MDFooterSection',
              type: 'left',
              children: [
                { id: 'share', c: 'MDFooterButton', icon: 'share' },
                { id: 'mail', c: 'MDButton', icon: 'mail' },
              ],
            },
            {
              id: 'list',
              c: 'MDFooterLinkList',
              children: [link('one', { className: 'mine' }), link('two')],
            },
          ],
        },
      ],
    });
    const all = ['footer', 'top', 'left', 'share', 'list', 'one'];
    expect(await Promise.all(all.map(classes))).toEqual([
      'mdl-mega-footer',
      'mdl-mega-footer__top-section',
      'mdl-mega-footer__left-section',
      'mdl-mega-footer__social-btn material-icons',
      'mdl-mega-footer__link-list',
      'mine',
    ]);
    // A plain button in a footer has further classes of its own, so just the footer's one is
    // looked for.
    expect(await classes('mail')).toContain('mdl-mega-footer__social-btn');
    expect(await page.locator('#share').innerText()).toBe('share');
    await update('one', { visible: false });
    // The list items are counted, not the links: hiding a link has to hide the item around it as
    // well.
    expect(await page.locator('li:visible').allInnerTexts()).toEqual(['two']);
  });

  test('the icon of an action comes before what it holds; one given later comes after it', async () => {
    await open({
      id: 'action',
      c: 'MDListAction',
      icon: 'star',
      children: [{ id: 'text', c: 'MDText', innerText: 'Like' }],
    });
    const parts = (): Promise<string[]> => page.locator('#action > *').allInnerTexts();
    expect(await parts()).toEqual(['star', 'Like']);
    // An empty icon removes the node, so the next update makes a new one, which lands behind the
    // text.
    await update('action', { icon: '' });
    await update('action', { icon: 'info' });
    expect(await parts()).toEqual(['Like', 'info']);
  });

  const item = (id: string, more = {}): ElementConfig => ({
    id,
    c: 'MDMenuItem',
    innerText: id,
    events: ['onClick'],
    ...more,
  });
  // What is passed in goes to the menu, not to the box around it. The menu stands right after the
  // opener, which is how it finds the widget to open at.
  const openMenu = (more = {}): Promise<void> =>
    open({
      id: 'box',
      c: 'Container',
      style: { position: 'relative' },
      children: [
        { id: 'opener', c: 'MDButton', innerText: 'More', events: ['onClick'] },
        { id: 'menu', c: 'MDMenu', children: [item('one'), item('off', { disabled: true })], ...more },
        {
          id: 'other',
          c: 'MDButton',
          innerText: 'Other',
          events: ['onClick'],
          style: { marginLeft: '200px' },
        },
      ],
    });
  // The kit marks the container that it puts around the menu, not the menu's own node.
  const isOpen = (): Promise<boolean> =>
    page.evaluate(() => nodeOf('menu').parentElement!.classList.contains('is-visible'));
  const becomes = (open: boolean): Promise<void> => expect.poll(isOpen).toBe(open);

  test('a menu opens at the widget before it, and closes with any press', async () => {
    await openMenu({ ripple: true });
    expect(await page.locator('#menu').getAttribute('for')).toBe('opener');
    await page.click('#opener');
    await becomes(true);
    await page.click('#other'); // it keeps its presses to itself
    await becomes(false);
    await page.click('#opener');
    await becomes(true);
    await page.click('#opener');
    await becomes(false);
    // This item joins a menu that the kit has already upgraded, and must still close it, draw its
    // circle and report its press.
    await send('menu', 'insertBefore', { child: item('late'), sib: 'off' });
    await told();
    await page.click('#opener');
    await becomes(true);
    await page.click('#late');
    expect(await page.locator('#late .mdl-ripple').getAttribute('style')).toContain('width'); // its circle grows
    await becomes(false);
    expect([await told(), failures]).toEqual([['opener onClick', 'late onClick'], []]);
  });

  test('a menu opens by two taps, too; the keyboard chooses in it and comes back, and what is disabled tells nothing', async () => {
    await openMenu();
    const focused = (): Promise<string> => page.evaluate(() => document.activeElement!.id);
    const keys = async (...names: string[]): Promise<void> => {
      for (const name of names) await page.keyboard.press(name);
    };
    // Two presses apart from each other would open and close the menu; two in quick succession
    // must leave it open. The state is read once after the wait, since polling would stop at the
    // first moment it is open and miss a later closing.
    await page.dblclick('#opener');
    await page.evaluate(() => passTime(400));
    expect(await isOpen()).toBe(true);
    // Without force, Playwright would wait for the disabled item to become enabled.
    await page.locator('#off').click({ force: true });
    expect(await isOpen()).toBe(true);
    await page.focus('#opener');
    // The focus is still at the opener here; further down, Escape is pressed from within the menu
    // and has to bring the focus back.
    await keys('Escape');
    await becomes(false);
    await keys('Enter');
    await becomes(true);
    await keys('ArrowDown', 'Escape');
    await becomes(false);
    expect(await focused()).toBe('opener');
    await keys('Enter');
    await becomes(true);
    // Drops the presses on the opener, so that the choice made by the keyboard is the one event
    // left.
    await told();
    await keys('ArrowDown', 'Enter');
    await becomes(false);
    expect([await focused(), await told()]).toEqual(['opener', ['one onClick']]);
  });

  test('the server side opens and closes a menu, moves it to another side, and removes it', async () => {
    await openMenu({ ripple: true });
    const sides = (): Promise<string[]> =>
      page
        .locator('#menu')
        .evaluate(({ parentElement: { style } }: any) => [style.left, style.right, style.top]);
    await send('menu', 'show', { screenX: 1 });
    await becomes(true);
    // A second show must leave an open menu open rather than toggle it.
    await send('menu', 'show');
    await page.evaluate(() => passTime());
    // The container's left, right and top: it lines up with the opener's left edge and begins 36px
    // down, below it.
    expect([await isOpen(), await sides()]).toEqual([true, ['0px', '', '36px']]);
    await send('menu', 'hide');
    await becomes(false);
    await update('menu', { position: 'bottom-right' });
    await send('menu', 'show');
    await becomes(true);
    // Aligned to the right, the menu must have lost its old left, or both sides would fix its
    // place.
    expect((await sides())[0]).toBe('');
    await send('box', 'removeChild', { id: 'menu' });
    await page.click('#opener');
    // The two buttons remain, so the kit's container has gone along with the menu. The press
    // before this shows that the opener no longer calls on a menu that is gone.
    expect(await page.evaluate(() => nodeOf('box').children.length)).toBe(2);
    expect(failures).toEqual([]);
  });

  test('a bar shows how far things are, from the start and after it was indeterminate', async () => {
    const widths = (): Promise<string[]> =>
      page.locator('#bar > *').evaluateAll((all) => all.map((node) => (node as HTMLElement).style.width));
    await open({ id: 'bar', c: 'MDProgress', progress: 40, buffer: 80 });
    // The parts are the progress, the buffer and the rest: with a buffer of 80, the last is 100 -
    // 80 = 20%.
    expect(await widths()).toEqual(['40%', '80%', '20%']);
    await update('bar', { indeterminate: true });
    // A progress given while the bar is indeterminate has to show once that ends, and 0 counts as
    // a value.
    await update('bar', { progress: 0 });
    await update('bar', { indeterminate: false });
    expect((await widths())[0]).toBe('0%');
    await update('bar', { progress: 40, buffer: 80 });
    await update('bar', { progress: null, buffer: null }); // as columns without a value do
    expect(await widths()).toEqual(['0%', '100%', '0%']);
  });

  test('a message reports the press on its button, when the screen listens', async () => {
    const message = { message: 'Sent', actionText: 'Undo' };
    const action = page.locator('.mdl-snackbar__action');
    await open({ id: 'bar', c: 'MDSnackBar' });
    await send('bar', 'show', message);
    // This screen does not listen for the click, so the text is there without "Undo".
    expect(await page.locator('#bar').innerText()).toBe('Sent');
    await open({ id: 'bar', c: 'MDSnackBar', events: ['onClick', 'onMouseover'] });
    await send('bar', 'show', message);
    await action.click();
    const events = await page.evaluate(() => screenServer.events());
    // Playwright moves the mouse onto the button before it presses, hence the order.
    expect(events.map(({ id }) => id)).toEqual(['onMouseover', 'onClick']);
    expect(events[1]!.content).toMatchObject({ actionText: 'Undo', target: 'bar' });
  });

  test('screens that were closed stay in no memory', async () => {
    await open();
    const session = await page.context().newCDPSession(page);
    // The counter includes nodes outside the document that something still holds. Collecting
    // garbage first leaves out those that are merely waiting to be freed.
    const nodes = async (): Promise<number> => {
      await session.send('HeapProfiler.collectGarbage');
      return (await session.send('Memory.getDOMCounters')).nodes;
    };
    const before = await nodes();
    await page.evaluate(
      (screen) => {
        // Each round opens its own copy of the screen and closes it while the menu is being shown,
        // so whatever the kit has started must let go as well.
        for (let i = 0; i < 20; i++) {
          screenServer.open(...structuredClone(screen));
          (elementOf('menu') as any).show();
          Client.mainFrame.views.at(-1)!.close();
        }
      },
      [
        { id: 'button', c: 'MDButton', ripple: true },
        { id: 'menu', c: 'MDMenu', ripple: true, children: [item('one')] },
        { id: 'dialog', c: 'MDDialog', innerText: 'Dialog' },
        { id: 'spinner', c: 'MDSpinner' },
        { id: 'bar', c: 'MDSnackBar' },
      ],
    );
    // One node kept for each of the 20 screens would already reach the limit. Polling gives timers
    // that still hold nodes the time to run out.
    await expect.poll(nodes).toBeLessThan(before + 20);
  });

  // The editor stays in the page, so this is the last.
  test('a menu names the widget before it while the screen is designed, too', async () => {
    await openMenu();
    await page.evaluate(() => installEditor());
    // Designing puts dmo_ before the ids in the page, and the menu's reference has to follow; the
    // second round checks the way back.
    for (const [isEditing, id] of [
      [true, 'dmo_opener'],
      [false, 'opener'],
    ] as const) {
      await page.evaluate((on) => (Client.mainFrame as any).setEditMode(on, { appCmd() {} }), isEditing);
      expect(await page.evaluate(() => nodeOf('menu').getAttribute('for'))).toBe(id);
    }
  });
});
