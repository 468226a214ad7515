import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { gzipSync } from 'node:zlib';
import type { Browser, Page } from 'playwright-core';
import { launchChromium } from '../test/setup/chromium.ts';
import { recordScript } from '../test/setup/records.ts';
import { mdRequirements } from '../src/shared/widgets/md/requirements.ts';
import type { ElementConfig } from '../src/shared/wire/element-config.ts';
import type { UiEvent } from '../src/shared/wire/ui-event.ts';
import type { Figure } from './server-core.ts';

/** What the mobile widgets cost a phone: the size of what it loads, and the time of what the user waits for. */

const www = path.join(path.dirname(fileURLToPath(import.meta.url)), 'www');
const scripts = ['client.js', 'objects/ion/ion.js', 'objects/ion/ion-md.js'];
const styles = ['base.css', 'objects/ion/kit-md.css'];

/** Each time is taken in so many fresh pages: a phone, too, runs most of this for the first time. */
const pages = 9;
/** A phone's processor is slower by that. */
const slower = 4;

async function zipped(files: string[]): Promise<number> {
  const sizes = files.map(
    async (file) => gzipSync(await readFile(path.join(www, file)), { level: 9 }).length,
  );
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size) / 1024;
}

const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1]!;

export async function measureWidgets(): Promise<Figure[]> {
  const figures: Figure[] = [
    {
      what: 'client with the mobile family, zipped',
      measured: await zipped(scripts),
      limit: 140,
      unit: 'KB',
    },
    { what: 'its styles, zipped', measured: await zipped(styles), limit: 25, unit: 'KB' },
  ];
  const browser = await launchChromium();
  try {
    const runs: (Awaited<ReturnType<typeof measurePage>> & { form: number })[] = [];
    for (let i = 0; i < pages; i++) {
      const measured = await inPage(browser, measurePage);
      runs.push({ ...measured, form: await inPage(browser, measureForm) });
    }
    const of = (name: keyof (typeof runs)[0]): number => median(runs.map((run) => run[name]));
    figures.push(
      { what: 'until a screen with 50 rows shows', measured: of('screen'), limit: 150, unit: 'ms' },
      {
        what: 'the longest time in which a change of page holds up all else',
        measured: of('change'),
        limit: 50,
        unit: 'ms',
      },
      {
        what: 'a frame while a list of 10,000 records scrolls',
        measured: of('frame'),
        limit: 20,
        unit: 'ms',
      },
      { what: 'its rows in the page', measured: of('rows'), limit: 150, unit: 'rows' },
      {
        what: 'until a form of 50 fields of the material family shows',
        measured: of('form'),
        limit: 150,
        unit: 'ms',
      },
    );
  } finally {
    await browser.close();
  }
  return figures;
}

/** Measures in a fresh page, which shows the examples. */
async function inPage<T>(browser: Browser, measure: (page: Page) => Promise<T>): Promise<T> {
  const page = await browser.newPage({ viewport: { width: 400, height: 800 } });
  await page.goto(`${pathToFileURL(path.join(www, 'widgets.html')).href}?look=md&show=screen`);
  await page.waitForSelector('ion-page');
  const measured = await measure(page);
  await page.close();
  return measured;
}

async function slowDown(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: slower });
}

async function measurePage(page: Page) {
  await page.addScriptTag({ content: recordScript });
  await slowDown(page);
  const [pages, child] = clubPages();
  const screen = await page.evaluate(timeOpening, pages);
  await page.evaluate((cnt) => Client.mainFrame.processRequest([{ obj: 'pages', id: 'insertBefore', cnt }]), {
    child,
  });
  return { screen, ...(await page.evaluate(changePages)), ...(await page.evaluate(scrollRecords)) };
}

async function measureForm(page: Page): Promise<number> {
  const cnt = { id: 'first', type: 'view', req: mdRequirements, elements: [{ id: 'text', class: 'MDText' }] };
  await page.evaluate((view) => Client.mainFrame.processRequest([{ id: 'openView', cnt: view }]), cnt);
  await page.waitForFunction(() => Client.eleMap['text']);
  await slowDown(page);
  const field = (_: unknown, place: number): ElementConfig => ({
    id: `field-${place}`,
    class: 'MDInput',
    type: 'text',
    label: `Field ${place}`,
    floatingLabel: true,
    value: place % 2 ? 'Enduro' : '',
    events: ['onChange'],
  });
  const children = Array.from({ length: 50 }, field);
  return page.evaluate(timeOpening, { id: 'form', class: 'Container', children });
}

/** Pages as the club has them, of which the first shows: rows with an icon, two lines of text and a command beside them. */
function clubPages(): [pages: ElementConfig, another: ElementConfig] {
  const commands = [{ n: 'Delete', v: 'delete', s: 'danger' }];
  const row = (id: string): ElementConfig => ({
    id,
    class: 'IonItem',
    wrapText: true,
    events: ['onClick'],
    children: [
      { id: `${id}-icon`, class: 'IonIcon', icon: 'thumbs-up' },
      {
        id: `${id}-texts`,
        class: 'IonLabel',
        children: [
          { id: `${id}-day`, class: 'IonText', type: 'h3', innerText: '12/05/2024 20:30' },
          { id: `${id}-text`, class: 'IonText', type: 'p', innerText: `Somebody takes part in ride ${id}` },
        ],
      },
      { id: `${id}-swipe`, class: 'IonSwipe', longPress: false, commands, events: ['onSwipeSelected'] },
    ],
  });
  const page = (id: string, rows: number): ElementConfig => ({
    id,
    class: 'IonPage',
    children: [
      {
        id: `${id}-header`,
        class: 'IonHeader',
        children: [
          {
            id: `${id}-bar`,
            class: 'IonNavBar',
            children: [{ id: `${id}-title`, class: 'IonTitle', innerText: id }],
          },
        ],
      },
      {
        id: `${id}-content`,
        class: 'IonContent',
        children: [
          {
            id: `${id}-list`,
            class: 'IonList',
            children: Array.from({ length: rows }, (_, place) => row(`${id}-${place}`)),
          },
        ],
      },
    ],
  });
  const animation = { trigger: 'change', type: 'parallax', duration: 350, easing: 'ease' };
  const pages: ElementConfig = {
    id: 'pages',
    class: 'IonNavController',
    selectedPage: 0,
    animations: [JSON.stringify(animation)],
    children: [page('list', 50)],
  };
  return [pages, page('detail', 8)];
}

// ---- In the page: each of these travels there as a text ----

/** Opens a screen with that element, and gives the time until it is painted. */
async function timeOpening(element: ElementConfig): Promise<number> {
  for (const { id } of [...Client.mainFrame.views]) Client.mainFrame.closeView({ id });
  await new Promise((done) => setTimeout(done, 500));
  const begun = performance.now();
  Client.mainFrame.processRequest([
    { id: 'openView', cnt: { id: 'bench', type: 'view', req: {}, elements: [element] } },
  ]);
  while (!Client.eleMap[element.id]) await new Promise(requestAnimationFrame);
  const { port1, port2 } = new MessageChannel();
  const drawn = new Promise((done) => (port1.onmessage = done)); // the page is painted before it hears of anything
  port2.postMessage(0);
  await drawn;
  return performance.now() - begun;
}

/** Goes to the second page and back. A timer tells how long the page is busy: messages without a rest would keep the collector so. */
async function changePages(): Promise<{ change: number }> {
  await new Promise((done) => setTimeout(done, 500));
  let last = performance.now();
  let longest = 0;
  const probe = setInterval(() => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
  });
  for (const selectedPage of [1, 0]) {
    Client.mainFrame.processRequest([{ obj: 'pages', id: 'updateElement', cnt: { selectedPage } }]);
    await new Promise((done) => setTimeout(done, 1000));
  }
  clearInterval(probe);
  return { change: longest };
}

/** Scrolls down without a rest, by half a screen in ten frames. */
async function scrollRecords(): Promise<{ frame: number; rows: number }> {
  const row = (id: string): ElementConfig => ({
    id,
    class: 'Container',
    style: { height: '60px', display: 'flex', justifyContent: 'space-between' },
    children: [
      { id: `${id}-title`, class: 'Span', innerText: `Ride ${id}` },
      { id: `${id}-places`, class: 'Span', innerText: '7 places left' },
      { id: `${id}-join`, class: 'IonButton', label: 'Join', events: ['onClick'] },
    ],
  });
  const list: ElementConfig = {
    id: 'records',
    class: 'Container',
    rowCount: 10_000,
    style: { height: '100%' },
    children: [row('template')],
  };
  const { mainFrame: frame } = Client;
  const give = recordRows('records', (...commands) => frame.processRequest(commands), row);
  Client.proxy = {
    send(_, events) {
      for (const { id, content } of events as UiEvent[]) {
        if (id === 'onMissingRecord') setTimeout(() => give(content as { start: number; end: number }), 20);
      }
    },
  };
  frame.closeView({ id: 'bench' });
  frame.processRequest([{ id: 'openView', cnt: { id: 'long', type: 'view', req: {}, elements: [list] } }]);
  await new Promise((done) => setTimeout(done, 1000));
  const { domObj } = Client.eleMap['records'] as unknown as { domObj: HTMLElement };
  const frames = 120;
  let rows = 0;
  const begun = performance.now();
  for (let i = 0; i < frames; i++) {
    domObj.scrollTop += 40;
    rows = Math.max(rows, domObj.childElementCount);
    await new Promise(requestAnimationFrame);
  }
  return { frame: (performance.now() - begun) / frames, rows };
}
