/*
 * Runs widgets over libraries in a Chromium page, in the rows of a list, and checks that a page
 * changed step by step looks like one drawn from scratch. `settle` passes the commands that the
 * `Spectator` receives on to the page and moves the page's clock and animations forward until no
 * commands come. A run opens the screen of one widget, takes 15 random steps and then a picture,
 * which must equal the one after a reload and the one of a second screen with copied rows. The
 * runs share browser and page, while `client` is replaced on each reload.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect } from 'vitest';
import { publish } from '../../src/server/core/namespace.ts';
import { Session, setSessionClass } from '../../src/server/core/session/session.ts';
import type { Definition } from '../../src/server/core/ui/definition.ts';
import type { RemElem } from '../../src/server/core/ui/rem-elem.ts';
import { screen, type View, type ViewClass } from '../../src/server/core/ui/view.ts';
import type { Row } from '../../src/server/database/model/query.ts';
import type { DataMap } from '../../src/server/datamap/datamap.ts';
import '../../src/server/datamap/register.ts';
import { byChance, numbers, type Chance } from '../setup/chance.ts';
import { describeInChromium, launchChromium } from '../setup/chromium.ts';
import { joinPage, startJoined } from '../setup/joined-page.ts';
import { pictureOf } from '../setup/picture.ts';
import { startProcess } from '../setup/session.ts';
import { openWrapperPage } from '../setup/wrapper-page.ts';
import { columns as common, newRow as commonRow, stepsOf } from './chance.ts';
import { Spectator } from './shown.ts';

const columns = [
  ...common,
  { name: 'Chiuso', datatype: 'b' },
  { name: 'Colore', datatype: 'vc' },
  { name: 'Ora', datatype: 'vc' },
  { name: 'Testo', datatype: 'vc' },
] as const;
const newRow = (below: Chance['below']): Row => ({
  ...commonRow(below),
  Chiuso: below(2) === 1,
  Colore: ['#ff0000', 'rgba(0,0,255,0.5)'][below(2)],
  Ora: ['08:30', '21:05'][below(2)],
  Testo: `<p>${'abc'[below(3)]} <b>${below(9)}</b></p>`,
});

/**
 * Widgets over libraries, each in the rows of a list, and the columns that fill it there. What is drawn on a SignaturePad belongs
 * to no row.
 */
const widgets: Record<string, { more?: object; fills?: Record<string, string>; feeds?: string[] }> = {
  Calendar: { feeds: ['id', 'title', 'start'] },
  ChartJs: { more: { type: 'bar' }, feeds: ['title', 'km'] },
  ClockPicker: { fills: { widget: 'Ora' } },
  ColorPicker: { fills: { widget: 'Colore' } },
  HtmlEditor: { more: { btns: 'undo' }, fills: { widget: 'Testo', 'widget.disabled': 'Chiuso' } },
  IndexScrollbar: { more: { list: 'xyz' }, fills: { widget: 'Tipo' } },
  NoUiSlider: {
    more: { options: { start: 0, step: 1, range: { min: 0, max: 9 } } },
    fills: { widget: 'Km', 'widget.disabled': 'Chiuso' },
  },
  ProgressBar: {
    more: { type: 'Circle', maxValue: 9, textValue: '@ km' },
    fills: { widget: 'Km', 'widget.color': 'Colore' },
  },
  QRCode: {
    more: { width: 40, height: 40 },
    fills: { 'widget.text': 'Titolo', 'widget.colorDark': 'Colore' },
  },
  Swiper: {
    more: {
      children: ['a', 'b', 'c'].map((innerText) => ({ class: 'Span', innerText })),
      pagination: 'bullets',
    },
    fills: { widget: 'Km', 'widget.disabled': 'Chiuso' },
  },
  Switch: { fills: { widget: 'Chiuso' } },
};

/** Each row has a list of its own, for widgets that show all rows of one. */
const parts = {
  class: 'DataMap',
  name: 'parti',
  p: [
    { name: 'id', datatype: 'i' },
    { name: 'title', datatype: 'vc' },
    { name: 'start', datatype: 'da' },
    { name: 'km', datatype: 'i' },
  ],
};
const today = new Date();
/**
 * The day is between 1 and 28, so it exists in whatever month the tests run.
 */
const newPart = (below: Chance['below']): Row => ({
  id: below(1e6),
  title: 'abc'[below(3)],
  start: new Date(today.getFullYear(), today.getMonth(), 1 + below(28)),
  km: below(9),
});

/**
 * Makes one published screen per widget. The widget has the same name in all of them, so that
 * `fills`, `feeds` and the steps can address it alike. Each screen has `parti`, even where no
 * widget is fed by it, so the steps for parts run everywhere.
 */
const screens = Object.entries(widgets).map(([name, { more, fills, feeds }]) => {
  const widget = { class: name, name: 'widget', ...more };
  const row = { class: 'Container', name: 'riga', style: { minHeight: '60px' }, children: [widget] };
  const tree = [
    { class: 'Container', name: 'lista', style: { height: '300px', overflow: 'auto' }, children: [row] },
    {
      class: 'DataMap',
      name: 'eventi',
      p: columns,
      template: 'riga',
      ...(fills ? { fills } : {}),
      children: [{ ...parts, ...(feeds ? { feeds: { widget: feeds } } : {}) }],
    },
  ];
  const Rows = class extends screen(tree as unknown as readonly Definition[]) {};
  publish(`Test.RowsWith${name}`, Rows);
  return Rows as unknown as ViewClass;
});

type ListScreen = View & Record<'eventi' | 'parti', DataMap> & { lista: RemElem };

const partsOf = (row: DataMap['row'] | undefined): DataMap | undefined =>
  row?.['parti'] as DataMap | undefined;

/**
 * Makes `to` hold the rows of `from` in the order in which they are displayed. It copies the
 * columns of the schema and no nested maps, so the parts of each row need a call of their own.
 * Without a `from`, `to` just ends up empty.
 */
function copyRows(from: DataMap | undefined, to: DataMap | undefined): void {
  to?.clear();
  const names = Object.keys(from?.schema!.columns ?? {});
  for (const row of from?.uiRows ?? [])
    to?.add(Object.fromEntries(names.map((name) => [name, row!.getColumn(name)])));
}

describeInChromium('rows of a list', () => {
  let browser: Browser;
  let page: Page;
  let client: Spectator;

  beforeAll(async () => {
    browser = await launchChromium();
    page = await openWrapperPage(browser, Object.keys(widgets) as 'Switch'[], { hasClock: true });
    // Gets a function and not the client itself, because `client` is assigned only later and
    // replaced with each reload.
    await joinPage(page, () => client);
    // The function reaches the page as source text, so `pictureOf` cannot use imports or variables
    // from outside its own body.
    await page.evaluate(`globalThis.pictureOf = ${String(pictureOf)}`);
  });
  afterAll(() => browser?.close());

  /** Lets both sides tell each other what is new, until nothing is. */
  async function settle(): Promise<void> {
    // What the page answers is picked up by the next `client.settle`. The condition looks at the
    // unfiltered news, so a round of nothing but file loads still leads to another.
    do {
      await client.settle();
      const news = client.news.filter(({ id }) => id !== 'ls' && id !== 'setClientProperties'); // they load files
      await page.evaluate((commands) => screenServer.send(...commands), news);
      await page.clock.runFor(1000);
      await page.evaluate(async () => {
        const moving = document.getAnimations(); // they have a clock of their own
        for (const one of moving) one.finish();
        // The `finished` promise of a cancelled animation rejects; `allSettled` waits for the
        // others all the same.
        await Promise.allSettled(moving.map(({ finished }) => finished));
        await new Promise((done) => new ResizeObserver(done).observe(document.body)); // the next frame tells of it
      });
    } while (client.news.length);
  }
  /** Opens the page anew, as somebody does who loads it again. */
  async function reload(): Promise<void> {
    // Whatever the old page still has to tell must reach the session before its client is
    // replaced. The new one has the same session id but a client id of its own, with which the
    // page starts.
    await settle();
    client = new Spectator(client.sid);
    await startJoined(page, client.cid);
    await client.start();
    await settle();
  }
  const picture = async (): Promise<string> => {
    await settle();
    const seen = await page.evaluate<string>('pictureOf(document.getElementById("app-ui"), () => false)');
    return seen.replaceAll(/ transition-duration: \w+/g, ''); // left by a carousel that has moved
  };

  byChance('show in their widgets what the same rows show that are drawn anew', 12, async (chance) => {
    const { seed, below, pick } = chance;
    startProcess();
    setSessionClass(Session);
    client = new Spectator();
    await reload();
    client.session.onConnectingClient = (settings) => void (settings.clientRole = 'rw');
    // The seed chooses the widget, so both calls in a run open the same screen. With 11 screens,
    // seed 13 gives index 2, the `ClockPicker`.
    const open = (): ListScreen => client.session.show(screens[seed % screens.length]!) as ListScreen;
    const view = open();
    const { eventi: map, parti } = view;
    chance.steps.push(view.className);
    await settle();
    map.pageSize = pick([0, 5]);
    // An empty map gives index 0, where there is no row, and the step does nothing.
    const rowWithParts = (): DataMap | undefined => partsOf(map.rows[below(map.length || 1)]);
    const steps = {
      ...stepsOf(map, numbers(seed), newRow), // its loads ask for numbers whenever they come
      'add a part': () => rowWithParts()?.add(newPart(below)),
      'change a part': () => rowWithParts()?.rows[0]?.setValue('km', below(9)),
      'remove a part': () => {
        const list = rowWithParts();
        list?.remove(list.rows[below(list.length || 1)]);
      },
      change: () => {
        const name = pick(columns).name;
        map.rows[below(map.length || 1)]?.setValue(name, newRow(below)[name]);
      },
      // Goes to the top, a third, two thirds or the end. The browser limits the last: with 480
      // pixels of rows in a list 300 high, 480 becomes 180.
      scroll: () =>
        page.evaluate(
          ([id, part]) => {
            const list = nodeOf(id);
            list.scrollTop = (list.scrollHeight * part) / 3;
          },
          [view.lista.id, below(4)] as const,
        ),
      press: async () => {
        await settle();
        const shown = client.named('widget');
        // Measures only after scrolling, as the mouse needs the position within the window. A
        // widget that is missing or hidden gives undefined, and the press is left out.
        const place = await page.evaluate((id) => {
          const node = id && nodeOf(id);
          if (!node || !node.checkVisibility()) return undefined;
          node.scrollIntoView({ block: 'center' });
          const { x, y, width, height } = node.getBoundingClientRect();
          return [x + width / 2, y + height / 2] as const;
        }, shown[below(shown.length)]?.id);
        if (!place) return;
        await page.mouse.click(...place);
        await page.mouse.move(200, 500); // a chart explains what is under the mouse
        await page.keyboard.type('7');
        await page.clock.runFor(100);
        // Leaving a field is what makes a text input report its change, and the picture is then
        // taken without a focused widget.
        await page.evaluate(() => (document.activeElement as HTMLElement).blur());
      },
      'load the page anew': reload,
    };
    for (let i = 0; i < 3; i++) parti.add(newPart(below)); // each row begins with these
    for (let i = 0; i < 8; i++) map.add(newRow(below));
    for (let i = 0; i < 15; i++) {
      await chance.step(steps);
      if (below(2)) await settle();
    }
    await settle();
    while (map.rowsInReach < map.uiRows.length && map.pageSize) map.nextPage(); // a page that opens may ask for more
    const live = await picture();
    await reload();
    expect(live).toEqual(await picture());

    // The reload has drawn the same session again; this part builds a new screen of the same class
    // from the data alone. Closing the old view leaves `map` readable for the copying.
    view.close();
    const { eventi: anew } = open();
    copyRows(map, anew);
    await settle();
    // Rows are paired by index, which relies on `copyRows` having added them in the order of
    // `uiRows`.
    map.uiRows.forEach((row, i) => copyRows(partsOf(row), partsOf(anew.uiRows[i])));
    expect(live).toEqual(await picture());
    await client.end();
  });
});
