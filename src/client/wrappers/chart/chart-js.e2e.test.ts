/*
 * Runs the chart widget in Chromium against a fake server, to check what needs a real canvas and
 * the real library: clicks, the number of drawings, and recovery from refused options. Each test
 * opens a fresh widget 'it', sends it property sets, and then reads either the events it reported
 * or the datasets of its live chart. Browser and page are shared, so opening first closes the view
 * of the test before.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../../test/setup/chromium.ts';
import type {} from '../../../../test/setup/client-page.ts';
import { openWrapperPage } from '../../../../test/setup/wrapper-page.ts';
import type { ChartJs } from './chart-js.ts';

const columns = ['Month', 'high'];
/**
 * Listing 'onNavigate' here makes the widget bound to a data map; without it a click on the canvas
 * would report nothing.
 */
const data = { columns, data: [['May', 10], ['June', 10]], events: ['onNavigate'] }; // prettier-ignore

describeInChromium('the chart', () => {
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    browser = await launchChromium();
    page = await openWrapperPage(browser, ['ChartJs']);
  });
  afterAll(() => browser?.close());

  // The 60 passed at the end outlasts the 50 ms that the widget waits before its first drawing.
  const open = (more: object): Promise<void> =>
    page.evaluate(async (own) => {
      Client.mainFrame?.views.at(-1)?.close();
      new FakeServer().open({ id: 'it', c: 'ChartJs', d: true, s: { width: '300px' }, ...own });
      await passTime(60);
    }, more);
  // All sets leave in one send, on which the test of a single drawing depends.
  const update = (...all: object[]): Promise<void> =>
    page.evaluate(
      (sets) => screenServer.send(...sets.map((cnt) => ({ obj: 'it', id: 'updateElement', cnt }))),
      all,
    );
  const told = (): Promise<unknown[]> =>
    page.evaluate(() => screenServer.events().map(({ id, content }) => [id, content]));
  /** What the library has got: the kind, and the values of each series. */
  const drawn = (): Promise<unknown> =>
    page.evaluate(async () => {
      await passTime();
      const { chart } = elementOf('it') as ChartJs;
      return chart!.data.datasets.map((series) => (series as { data: unknown[] }).data);
    });

  test('a click on a bar leads to its row', async () => {
    const options = { animation: false, scales: { yAxes: [{ ticks: { beginAtZero: true } }] } };
    await open({ type: 'bar', data, options, events: ['onClick'] });
    await page.mouse.click(220, 100);
    const content = expect.objectContaining({ dataset: 0, pos: 1 });
    expect(await told()).toEqual([
      ['onNavigate', { cmd: 'goToPos', pos: 1, type: 'navigate' }],
      ['onClick', content],
    ]);
    // No bar is hit here, so there is no navigation, and the click is reported without dataset and
    // pos.
    await page.mouse.click(5, 5);
    expect(await told()).toEqual([['onClick', { event: expect.any(Object) }]]);
  });

  test('a thousand changes of one turn are one drawing, of all rows', async () => {
    await open({ type: 'line', data });
    await page.evaluate(() => {
      const { chart } = elementOf('it') as ChartJs;
      // Bound before the method is replaced, or the replacement would call itself without end.
      const draw = chart!.update.bind(chart);
      chart!.update = () => (console.log('drawn'), draw());
    });
    const drawings: string[] = [];
    page.on('console', (message) => drawings.push(message.text()));
    // The first set has a pos and no data, which removes the row of May. June stays with 10, and
    // 999 added rows make it 1000 values.
    await update(
      { data: { pos: 0 } },
      ...Array.from({ length: 999 }, (_, at) => ({ data: { data: ['x', at] } })),
    );
    expect(await drawn()).toEqual([[10, ...Array.from({ length: 999 }, (_, at) => at)]]);
    expect(drawings).toEqual(['drawn']);
  });

  test('what the library refuses is reported, and the chart stays', async () => {
    const none = { scales: { xAxes: [{ type: 'none' }] } };
    // The library refuses this axis type at the first drawing. With no earlier chart to return to,
    // the widget draws a line without options.
    await open({ type: 'line', data, options: none });
    expect(await told()).toEqual([['onUpdateElementError', expect.anything()]]);
    const failures: Error[] = [];
    page.on('pageerror', (error) => failures.push(error));
    // These fail at three stages: reading the options text, looking up the kind, and building the
    // chart. The latter two have already released the old chart, so it is made again from the kind
    // and options last drawn.
    for (const set of [{ options: '{' }, { type: 'cube' }, { options: none }]) {
      await update(set);
      expect(await told()).toEqual([['onUpdateElementError', expect.anything()]]);
    }
    // A refused chart that still listened to the mouse would throw at these moves and fill the
    // list of failures.
    await page.mouse.move(100, 60);
    await page.mouse.move(50, 50);
    await update({ type: 'scatter' });
    expect(await drawn()).toEqual([[expect.objectContaining({ x: 'May', y: 10 }), expect.anything()]]);
    expect(failures).toEqual([]);
  });

  test('a kind that comes late draws the rows, and added points need no group', async () => {
    // With no type the first drawing makes no chart, but the rows are kept, so the type sent later
    // draws them at once.
    await open({ data: { columns: ['km', 'm', 'group'], data: [[12, 300, 1]] } });
    // The type goes first, so that the row is already taken as a point: no label is put in front,
    // and 30 stays x. Its missing group counts as 0, which places it before the older row of group
    // 1.
    await update({ type: 'scatter' }, { data: { data: [30, 900] } });
    await page.evaluate(() => untilTrue(() => (elementOf('it') as ChartJs).chart));
    expect(await drawn()).toEqual([[{ x: 30, y: 900, pos: 1 }], [{ x: 12, y: 300, pos: 0 }]]);
  });
});
