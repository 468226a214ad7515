import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../test/setup/chromium.ts';
import { loadClient } from '../../../test/setup/client-browser.ts';

/** A header, and five rows of 40 px with their positions in a data map. */
function openList(sorter: object): void {
  const server = new FakeServer();
  const style = { height: '40px', background: 'white' };
  const row = (at: number) => ({
    id: `r${at}`,
    class: 'Container',
    rowpos: at,
    events: ['onClick'],
    style,
    children: [{ id: `s${at}`, class: 'ListSorter', ...sorter }],
  });
  const children = [{ id: 'header', class: 'Container', style }, ...[0, 1, 2, 3, 4].map(row)];
  const list = { id: 'list', class: 'Container', children };
  const box = { height: '200px', width: '300px', overflow: 'auto' };
  server.open({ id: 'box', class: 'Container', style: box, children: [list] });
}

describeInChromium('a list sorter', () => {
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    browser = await launchChromium();
    page = await browser.newPage();
    await loadClient(page, openList);
  });
  afterAll(() => browser.close());

  const open = (sorter: object = {}): Promise<void> => page.evaluate((given) => openList(given), sorter);
  const send = (obj: string, id: string, cnt: unknown): Promise<void> =>
    page.evaluate((command) => screenServer.send(command), { obj, id, cnt });
  /** The rows in the page, and again as the widgets know them. */
  const order = (): Promise<string[]> =>
    page.evaluate(() => {
      const list = elementOf('list');
      const orders = [[...list.domObj.children], list.elements!];
      return orders.map((nodes) => nodes.map(({ id }) => id.slice(1)).join(''));
    });
  const told = (): Promise<unknown[]> =>
    page.evaluate(() =>
      screenServer.events().map(({ id, content, bc }) => {
        const { originalIndex, newIndex, nextElementID } = content as Record<string, string>;
        return id === 'onReorder' && bc ? `${originalIndex} to ${newIndex}, ${nextElementID}` : id;
      }),
    );
  const drag = async (x: number, from: number, to: number): Promise<void> => {
    await page.mouse.move(x, from);
    await page.mouse.down();
    await page.mouse.move(x, (from + to) / 2);
    await page.mouse.move(x, to);
  };

  test('a row takes the place on which it is dropped, and no click comes of it', async () => {
    await open();
    await drag(10, 100, 139);
    await page.evaluate(() => addEventListener('pointerup', () => nodeOf('r0').click(), { once: true }));
    await page.mouse.up();
    expect([await order(), await told()]).toEqual([['eader02134', 'eader02134'], ['1 to 2, r2']]);
    await page.waitForTimeout(300);
    await page.mouse.click(200, 100);
    expect(await told()).toEqual(['onClick']);
  });

  test('headers keep their place, and a list scrolls under the row', async () => {
    await open();
    await drag(10, 140, 5);
    await page.mouse.up();
    expect([await order(), await told()]).toEqual([['eader20134', 'eader20134'], ['2 to 0, r0']]);
    await open();
    await drag(10, 60, 195);
    await page.waitForFunction(() => nodeOf('box').scrollTop === 40);
    await page.mouse.up();
    expect([await order(), await told()]).toEqual([['eader12340', 'eader12340'], ['0 to 4, r4']]);
  });

  test('without a handle a row is held first', async () => {
    await open({ showIcon: false });
    const touch = await page.context().newCDPSession(page);
    const finger = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number): Promise<unknown> =>
      touch.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 200, y }] });
    const move = (): Promise<unknown>[] => [
      finger('touchMove', 90),
      finger('touchMove', 81),
      finger('touchEnd'),
    ];
    await finger('touchStart', 120);
    await page.waitForSelector('.list-row-dragged');
    await Promise.all(move());
    expect([await page.evaluate(() => nodeOf('box').scrollTop), await told()]).toEqual([0, ['2 to 1, r1']]);
    await Promise.all([finger('touchStart', 120), ...move()]);
    await page.waitForFunction(() => nodeOf('box').scrollTop > 0); // a scroll
    expect(await told()).toEqual([]);
  });

  test('a drag whose row goes away blocks no further clicks', async () => {
    await open();
    await drag(10, 100, 139);
    await send('list', 'removeChild', { id: 'r1' });
    await page.mouse.up();
    await page.waitForTimeout(300);
    await page.mouse.click(200, 60);
    expect([await told(), (await order())[1]]).toEqual([['onClick'], 'eader0234']);
  });

  test('the arrow keys move the row as well', async () => {
    await open();
    await page.focus('#s3');
    for (const key of ['ArrowDown', 'ArrowDown']) await page.keyboard.press(key);
    expect([(await order())[0], await told()]).toEqual(['eader01243', ['3 to 4, r4']]);
  });

  test('what another client has moved is moved here', async () => {
    await open();
    const content = { newIndex: 3, originalIndex: 0, nextElementID: 'r3' };
    await send('s0', 'onReorder', { ...content, clid: '123456' });
    expect((await order())[0]).toBe('eader01234');
    await send('s0', 'onReorder', { ...content, clid: '1' });
    expect([await order(), await told()]).toEqual([['eader12304', 'eader12304'], []]);
  });

  test('the handle follows its properties', async () => {
    await open({ src: 'svg:icon-listsorter', className: 'mine' });
    const handle = (): Promise<string> =>
      page.evaluate(() => {
        const { domObj } = elementOf('s0');
        const shown = domObj.getClientRects().length ? '' : ' hidden';
        return `${domObj.localName} ${domObj.id} ${domObj.getAttribute('class')}${shown}`;
      });
    const seen = [await handle()];
    for (const set of [
      { src: 'cls:sort,X' },
      { showIcon: false },
      { visible: true },
      { showIcon: true, visible: false },
      { showIcon: true },
    ]) {
      await send('s0', 'updateElement', set);
      seen.push(await handle());
    }
    const changed = 'div s0 listhandle sort mine';
    expect(seen).toEqual([
      'svg s0 listhandle mine',
      changed,
      `${changed} hidden`,
      `${changed} hidden`,
      `${changed} hidden`,
      changed,
    ]);
  });
});
