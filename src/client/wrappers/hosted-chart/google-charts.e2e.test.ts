/*
 * Runs the chart widget in Chromium with a small script in place of the hosted library, which
 * notes each drawing in `charts.drawings`. The route serves that script or cuts the connection,
 * depending on `isOnline`. The tests share one page, so `open` closes the last view and throws
 * away earlier drawings. Updates go in through `screenServer`; `drawn` and `told` give what was
 * drawn and sent since they were last called.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { describeInChromium, launchChromium, scriptOf } from '../../../../test/setup/chromium.ts';
import type {} from '../../../../test/setup/client-page.ts';
import type {} from '../../../../test/setup/hosted-charts.ts';
import { openWrapperPage } from '../../../../test/setup/wrapper-page.ts';

const columns = ['', 'when', 'rides'];
const when = '2026-05-13T22:00:00.000Z';
/**
 * The schema marks `when` as a date, so its text has to reach the library as a Date.
 */
const reset = { columns, data: [['', when, 7]], schema: { when: { dt: 'dt' } }, events: ['onNavigate'] };

describeInChromium('a chart of the hosted library', () => {
  let browser: Browser;
  let page: Page;
  let isOnline: boolean;

  beforeAll(async () => {
    browser = await launchChromium();
    page = await openWrapperPage(browser, ['GoogleCharts']);
    const script = await scriptOf('test/setup/hosted-charts.ts');
    await page.route('https://www.gstatic.com/**', (route) =>
      isOnline ? route.fulfill({ contentType: 'text/javascript', body: script }) : route.abort(),
    );
  });
  beforeEach(() => (isOnline = true));
  afterAll(() => browser?.close());

  const open = (more: object = {}): Promise<void> =>
    page.evaluate((own) => {
      Client.mainFrame?.views.at(-1)?.close();
      // `charts` exists only after the script has run, hence the question mark.
      globalThis.charts?.drawings.splice(0);
      new FakeServer().open({ id: 'it', c: 'GoogleCharts', d: true, ...own });
    }, more);
  // All sets travel in one sending, which lets a test check that they lead to a single drawing.
  const update = (...all: object[]): Promise<void> =>
    page.evaluate(
      (sets) => screenServer.send(...sets.map((cnt) => ({ obj: 'it', id: 'updateElement', cnt }))),
      all,
    );
  const told = (): Promise<unknown[]> =>
    page.evaluate(() => screenServer.events().map(({ id, content }) => [id, content]));
  /** The drawings since the last look: their kind and rows. */
  const drawn = (): Promise<unknown[]> =>
    page.evaluate(async () => {
      // Row changes are drawn with a delay; this gives that drawing time to happen.
      await passTime(40);
      // The first row holds the headings and is left out.
      return charts.drawings.splice(0).map(({ type, rows }) => [type, rows.slice(1)]);
    });

  test('a library that does not come is reported, and asked for again when there is a network', async () => {
    isOnline = false;
    await open({ events: ['onError'] });
    await update({ data: reset });
    await page.evaluate(() => untilTrue(() => screenServer.received.length));
    // The failure comes from `load`, which reports it under the location `constructor`.
    expect(await told()).toEqual([['onError', expect.objectContaining({ location: 'constructor' })]]);
    isOnline = true;
    // The event alone must start a new attempt; the data sent meanwhile is still waiting and is
    // drawn then.
    await page.evaluate(() => window.dispatchEvent(new Event('online')));
    await page.evaluate(() => untilTrue(() => globalThis.charts?.drawings.length));
  });

  test('what comes before the library is applied in its order', async () => {
    await open({ type: 'PieChart', options: { title: 'a' } });
    // The row with 1 comes before any reset, is kept, and follows the reset's row with 7. Then 8
    // is appended, and the last set turns 7 into 9, which gives 9, 1, 8. Short rows fill the last
    // columns: [9] changes only `rides`.
    await update(
      { data: { data: [when, 1] } },
      { data: reset },
      { data: { data: [when, 8] } },
      { data: { pos: 0, data: [9] } },
    );
    await page.evaluate(() => untilTrue(() => globalThis.charts?.drawings.length));
    const date = new Date(when);
    expect((await drawn()).at(-1)).toEqual([
      'PieChart',
      [
        ['', date, 9],
        ['', date, 1],
        ['', date, 8],
      ],
    ]);
    await update(...Array.from({ length: 10 }, () => ({ data: { data: [when, 2] } })));
    // Ten rows in one sending, one drawing.
    expect((await drawn()).length).toBe(1);
  });

  test('a hidden chart draws its rows when it shows, and an empty reset leaves the drawing', async () => {
    await open({ d: false });
    await update({ data: reset }, { data: { data: ['x', when, 8] } });
    expect(await drawn()).toEqual([]);
    await update({ visible: true });
    const [[, rows]] = (await drawn()) as [[string, unknown[]]];
    expect(rows.length).toBe(2);
    // No rows, so the old drawing stays; the next row is then drawn alone, without those of the
    // earlier reset.
    await update({ data: { ...reset, data: [] } });
    expect(await drawn()).toEqual([]);
    await update({ data: { data: ['y', when, 1] } });
    expect(await drawn()).toEqual([['LineChart', [['y', new Date(when), 1]]]]);
    await update({ visible: false }, { data: { pos: 0, data: [2] } });
    expect(await drawn()).toEqual([]);
    await update({ visible: true });
    // The change was made in the table while the chart was hidden, and shows with the next
    // drawing.
    expect((await drawn()).at(-1)).toEqual(['LineChart', [['y', new Date(when), 2]]]);
  });

  test('a click tells the row once, and the same item can be clicked again', async () => {
    await open({ events: ['onSelect'] });
    await update({ data: reset });
    await drawn();
    for (let times = 0; times < 2; times++) {
      await page.evaluate(() => {
        // Both happen in one step, so the click falls within the 100 ms that belong to the
        // selection, and must not tell it again.
        charts.last!.select(0, 2);
        nodeOf('it').click();
      });
      expect(await told()).toEqual([
        ['onNavigate', { cmd: 'goToPos', pos: 0, type: 'navigate' }],
        ['onSelect', { row: 0, column: 2 }],
      ]);
    }
    // Past those 100 ms a click asks the chart for its selection itself. The earlier click took it
    // away, so nothing is told.
    await page.evaluate(() => passTime(120));
    await page.evaluate(() => nodeOf('it').click());
    expect(await told()).toEqual([]);
  });

  test("the library's editor changes the design", async () => {
    await open();
    const [first, sent, commands] = await page.evaluate(async () => {
      // Has to be in place before the widget opens, since a sample is drawn only while a view is
      // being edited.
      Client.mainFrame.isEditing = () => true;
      const commands: unknown[] = [];
      // Stands for the editor's window and collects the commands that a change of the design
      // sends.
      Client.eleMap['editm'] = {
        id: 'editm',
        editProxy: { appCmd: (list: unknown[]) => commands.push(...list) },
      };
      screenServer.open({ id: 'it', c: 'GoogleCharts', d: true });
      await untilTrue(() => charts.drawings.length);
      const first = charts.drawings[0]!.rows[0]!.length;
      elementOf('it')['showEditor' as 'focus']();
      charts.editor!.confirm('PieChart', { is3D: true });
      return [
        first,
        screenServer.events().map(({ content }) => (content as { value: unknown })?.value),
        commands,
      ] as const;
    });
    // The sample's first row has nine columns, which shows that it was drawn without any data
    // being sent.
    expect(first).toBe(9);
    // The choice is told as changed properties, and also goes to the design, there with the
    // options as JSON text.
    expect(sent.slice(-2)).toEqual(['PieChart', { is3D: true }]);
    expect(commands).toEqual([
      { id: 'it', c: 'changeProp', n: 'cst_type', v: 'PieChart' },
      { id: 'it', c: 'changeProp', n: 'cst_options', v: '{"is3D":true}' },
    ]);
  });
});
