/*
 * Drives a phone-sized Chromium against a host over a filled database, and times the opening of
 * the app and the changes of screen. The memory of a session is measured first and apart from
 * that, in this very process, because usedHeap has to see the sessions it counts. Times are taken
 * inside the page by the page's own clock, so that the way between the test and the browser does
 * not count. The screens are visited in one logged-in page, and each visit has to end where the
 * next one can start.
 */
import net, { type AddressInfo } from 'node:net';
import { chromium, type Browser, type BrowserContext, type Locator, type Page } from 'playwright-core';
import type { Login } from '../src/app/cloud/first-club/fill.ts';
import { databaseOf, sql } from '../src/app/cloud/sql.ts';
import type { ClubSession } from '../src/app/session.ts';
import { handleMessage } from '../src/server/core/process/start.ts';
import { state } from '../src/server/core/process/state.ts';
import { Session } from '../src/server/core/session/session.ts';
import { findChromium } from '../src/server/services/pages/find-chromium.ts';
import { outcome, withDatabase } from './database.ts';
import { withHost } from './host.ts';
import { usedHeap, type Figure } from './server-core.ts';
import { fillSmallClub, memos } from './small-club.ts';

/** The club as its members meet it: Chromium, the built host and a database on one machine. */

const visits = 9;
const sessions = 30;

const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true, locale: 'it-IT' };

/**
 * Sorts a copy and takes the middle: of nine values the fifth. Of an even number it takes the
 * upper of the two in the middle, so of 18 the tenth.
 */
const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1]!;

// ---- Opening the app ----

/** Says in the page's log when the button that leads to the login can be pressed. */
function awaitIntro(): void {
  const look = (): void => {
    const button = [...document.querySelectorAll('button')].find((node) => node.textContent === 'Login');
    // Before the button exists, the empty rectangle only keeps the line from failing; isUsable is
    // then undefined and the next frame looks again.
    const { x, y, width, height } = button?.getBoundingClientRect() ?? new DOMRect();
    // The element at the button's centre must be the button or lie within it. While something else
    // covers it, the button is there but cannot be pressed.
    const isUsable = button?.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    // The page's clock starts with the navigation, so this number is already the time since the
    // address was opened.
    if (isUsable) console.debug('usable', performance.now());
    else requestAnimationFrame(look);
  };
  requestAnimationFrame(look);
}

/** Milliseconds from the address to a usable intro screen. */
async function open(context: BrowserContext, address: string): Promise<number> {
  const page = await context.newPage();
  // The script and the listener below must both be in place before goto, or the message could pass
  // unheard.
  await page.addInitScript(awaitIntro);
  const usable = page.waitForEvent('console', (said) => said.text().startsWith('usable'));
  await page.goto(address);
  const time = Number((await usable).text().split(' ')[1]);
  await page.waitForTimeout(500); // what is still on its way gets into the cache, too
  await page.close();
  return time;
}

async function opening(browser: Browser, address: string): Promise<Figure[]> {
  const first: number[] = [];
  const again: number[] = [];
  for (let i = 0; i < visits; i++) {
    // A new context has an empty cache, which makes its first visit a cold one. The second visit
    // is not recorded, and the third gives the figure for later visits.
    const context = await browser.newContext(phone);
    first.push(await open(context, address));
    await open(context, address); // the browser keeps compiled scripts from the second visit on
    again.push(await open(context, address));
    await context.close();
  }
  const what = 'from the address to a usable intro screen';
  return [
    { what: `${what}, first visit`, measured: median(first), limit: 1000, unit: 'ms' },
    { what: `${what}, first visit`, measured: await size(browser, address), limit: 400, unit: 'KB' },
    { what: `${what}, later`, measured: median(again), limit: 400, unit: 'ms' },
  ];
}

/** Kilobytes that a first visit sends and gets, all told. */
async function size(browser: Browser, address: string): Promise<number> {
  const url = new URL(address);
  const { hostname, port } = url;
  let bytes = 0;
  const count = (part: Buffer): void => void (bytes += part.length);
  // A relay between browser and host. It counts what passes in both directions, headers included
  // and compressed bodies at their compressed size.
  const wire = net.createServer((near) => {
    const far = net.connect(Number(port), hostname);
    near.on('data', count).pipe(far);
    far.on('data', count).pipe(near);
    // If one end fails, both are closed. Without a listener, an error on a socket would end the
    // whole process.
    for (const socket of [near, far]) socket.on('error', () => [near, far].forEach((end) => end.destroy()));
  });
  // Port 0 lets the system choose a free one, which is then put into the address that the browser
  // opens.
  await new Promise<void>((ready) => wire.listen(0, ready));
  url.port = String((wire.address() as AddressInfo).port);
  const context = await browser.newContext(phone);
  await open(context, url.href);
  await context.close();
  wire.close();
  return bytes / 1024;
}

// ---- Going from screen to screen ----

const text = (page: Page, what: string): Locator =>
  page.getByText(what, { exact: true }).locator('visible=true').first();

/** Milliseconds from a tap until the page shows a text that it did not show before. */
async function tap(page: Page, button: Locator, awaited: string): Promise<number> {
  await button.waitFor();
  await page.waitForTimeout(800); // nothing can be pressed while the page moves
  // This part runs in the page and is set up before the tap. It starts from the time stamp of
  // touchend and looks once in every frame until the text is there. The text must not be on the
  // page beforehand, or the measure would end at once.
  await page.evaluate((expected) => {
    const look = (start: number): void => {
      if (document.body.innerText.includes(expected)) performance.measure('change', { start });
      else requestAnimationFrame(() => look(start));
    };
    // A measure left from the tap before would otherwise be taken for the result of this one.
    performance.clearMeasures();
    addEventListener('touchend', ({ timeStamp }) => look(timeStamp), { capture: true, once: true });
  }, awaited);
  await button.tap();
  // Gives undefined, and so goes on waiting, until the page has recorded the change.
  const time = await page.waitForFunction(() => performance.getEntriesByName('change')[0]?.duration);
  return (await time.jsonValue())!;
}

/** What a member taps, each time on the same page, and what the next screen tells. */
const ways: { tab?: string; tap: string; shows: string }[] = [
  { tab: 'Quarzeno', tap: 'Tecnica in curva', shows: 'Portate le ginocchiere.' },
  { tab: 'Attività', tap: 'Escursioni', shows: 'Lago di Quarzeno' },
  { tab: 'News', tap: 'Iscrizioni aperte', shows: 'Compila la domanda' },
  { tap: 'Bikers', shows: 'Franci' },
  { tap: 'Merchandising', shows: 'Maglia estiva' },
  { tap: 'Archivio Eventi', shows: 'Alpeggi della Valdessa' },
];

async function changingScreens(browser: Browser, address: string, member: Login): Promise<Figure[]> {
  const context = await browser.newContext(phone);
  const page = await context.newPage();
  await page.goto(address);
  await text(page, 'Login').tap();
  await page.waitForTimeout(800);
  await page.getByLabel('E-mail').fill(member.email);
  await page.getByLabel('Password', { exact: true }).fill(member.password);
  await text(page, 'Accedi').tap();
  await text(page, 'Bacheca').waitFor();

  const changes: number[] = [];
  // Three rounds over six ways give 18 times.
  for (let round = 0; round < 3; round++) {
    for (const way of ways) {
      await page.waitForTimeout(800);
      // Going to the tab or opening the menu is preparation; only the tap that follows is timed.
      if (way.tab) await text(page, way.tab).tap();
      else await page.locator('.bar-button-menutoggle:visible').tap();
      changes.push(await tap(page, text(page, way.tap), way.shows));
      await page.waitForTimeout(800);
      // Goes back, so that the next way finds the tabs and the menu button again.
      await page.locator('.back-button:visible').tap();
    }
  }
  const board: number[] = [];
  for (let round = 0; round < visits; round++) {
    await page.waitForTimeout(800);
    await text(page, 'News').tap();
    // The text differs in each round, because tap waits for something that is not shown yet. It is
    // written while News is open and looked for on the board.
    const news = `Novità ${round}.`;
    await writeMemo(news);
    board.push(await tap(page, text(page, 'Bacheca'), news));
  }
  await context.close();
  return [
    {
      what: "from a tap until the next screen's data is there, median",
      measured: median(changes),
      limit: 250,
      unit: 'ms',
    },
    { what: `Home's list of ${memos} memos`, measured: median(board), limit: 250, unit: 'ms' },
  ];
}

/** Puts one more memo on the top of the notice board. */
async function writeMemo(message: string): Promise<void> {
  // The new row borrows its author and type from a row that exists, so on an empty board nothing
  // would be inserted.
  const app = new Session('memo');
  await outcome(
    sql(
      app,
      `insert into Bacheca (Codice, DataOra, IDUtente, Tipo, Messaggio)
      select substr(md5(random()::text), 1, 24), now(), IDUtente, Tipo, $1 from Bacheca limit 1`,
      message,
    ),
  );
  // Each round makes a session of its own; closing its connection and taking it off the map keeps
  // the nine rounds from piling up.
  await outcome(databaseOf(app).closeConnection());
  delete state.sessionMap[app.id];
}

// ---- What the server keeps ----

/** Kilobytes that each member holds on the server who has come to Home. */
async function sessionRoom({ email, password }: Login): Promise<number> {
  const enter = async (sid: string): Promise<void> => {
    const start = [{ id: 'onStart', content: { language: 'it-IT' } }, { id: 'defineStyle' }];
    // The session must be in the map as soon as this call returns, since the next line reads it
    // from there.
    handleMessage({ type: 'appmsg', sid, cid: 'page', content: start });
    await outcome((state.sessionMap[sid] as ClubSession).startLogin(email, password));
  };
  await enter('first'); // what all sessions share is there from now on
  // Work that goes on after the login gets two seconds to settle before the heap is read, here and
  // after the last member.
  await new Promise((done) => setTimeout(done, 2000));
  const before = await usedHeap();
  for (let i = 0; i < sessions; i++) await enter(`member${i}`);
  await new Promise((done) => setTimeout(done, 2000));
  // If 30 sessions add 31,457,280 bytes, each holds 1024 KB, which measureBrowser turns into
  // exactly its limit of 1 MB.
  return ((await usedHeap()) - before) / sessions / 1024;
}

export const measureBrowser = (): Promise<Figure[]> =>
  withDatabase(async (database) => {
    const member = await fillSmallClub(database);
    // Comes before the browser is launched and the host is started, so that neither adds to this
    // process's heap in between.
    const room = await sessionRoom(member);
    const browser = await chromium.launch({
      executablePath: findChromium()!,
      args: ['--no-sandbox', '--disable-background-networking', '--disable-component-update'],
    });
    try {
      // The parts of the list are awaited one after another, so no measurement runs beside
      // another.
      return await withHost({ DATABASE_URL: database }, async (address) => [
        ...(await opening(browser, address)),
        ...(await changingScreens(browser, address, member)),
        { what: 'what a member at Home holds on the server', measured: room / 1024, limit: 1, unit: 'MB' },
      ]);
    } finally {
      await browser.close();
    }
  }, 'DBCorvalle');
