/*
 * Checks in a real browser what needs layout and time: sliding pages, the place of the bar, and
 * swipes by touch. One page is kept for all tests, and each test starts a new server in it.
 * Positions are polled until the movement has come to rest; the reports are read after that.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../../test/setup/chromium.ts';
import { swipe, swipeWithSecondFinger } from '../../../../test/setup/gestures.ts';
import { openIonPage } from '../../../../test/setup/ion-browser.ts';

describeInChromium('tabs', () => {
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    browser = await launchChromium();
    page = await openIonPage(browser);
  });
  afterAll(() => browser.close());

  /** Four pages; the second has nothing to show, and the third is disabled. */
  const open = (...triggers: string[]): Promise<void> =>
    page.evaluate((given) => {
      // This function runs in the browser, where startIon and server are globals. It sees nothing
      // of the test's own scope, so the triggers are handed in as an argument.
      globalThis.server = startIon();
      const tab = (id: string, height: string) => {
        const header = { id: `${id}-header`, class: 'IonHeader', style: { height } };
        // The header alone gives a page content; with an empty height there is none, and the page
        // is only a button.
        return { id, class: 'IonTab', title: id, children: height ? [header] : [] };
      };
      // The trigger decides whether a press or a finger moves the pages: "change" slides after a
      // selection, "swipe" lets them be pulled.
      const animations = given.map((trigger) => JSON.stringify({ trigger, type: 'slide', id: 'change' }));
      const events = ['onChangePage', 'onEndAnimation'];
      const disabled = { ...tab('disabled', '50px'), disabled: true };
      const children = [tab('a', '50px'), tab('b', ''), disabled, tab('c', '80px')];
      server.open({ id: 'tabs', class: 'IonTabs', placement: 'top', animations, events, children });
      // Drops the reports of opening, so that told starts empty.
      server.events();
    }, triggers);
  beforeEach(() => page.waitForTimeout(300)); // presses count again

  /** The px from the left of each page that shows, and from the top of the bar. */
  const places = (): Promise<Record<string, number>> =>
    page.evaluate(() => {
      // A page with display none has no width and is left out, so two entries mean that a slide is
      // under way.
      const seen = [...document.querySelectorAll('ion-tab')].filter((node) => node.clientWidth);
      const lefts = seen.map((node) => [node.id, Math.round(node.getBoundingClientRect().left)]);
      const bar = document.querySelector('ion-tabbar')!.getBoundingClientRect().top;
      return { ...(Object.fromEntries(lefts) as Record<string, number>), bar };
    });
  const told = (): Promise<string[]> => page.evaluate(() => server.events().map(({ id }) => id));
  const pageReport = ['chgProp', 'onChangePage'];

  test('pages slide, and the bar stands below the header of the one that comes, also when that grows', async () => {
    await open('change');
    expect(await places()).toEqual({ a: 0, bar: 50 });
    const atFirst = await page.evaluate(() => {
      document.querySelector<HTMLElement>('a[for=c]')!.click();
      // Measured in the same call as the click, before time can pass: "a" is still at 0 and "c"
      // waits one page width of 400 to the right.
      return ['a', 'c'].map((id) => nodeOf(id).getBoundingClientRect().left);
    });
    expect(atFirst).toEqual([0, 400]);
    await expect.poll(places).toEqual({ c: 0, bar: 80 });
    expect(await told()).toEqual([...pageReport, ...pageReport, 'onEndAnimation']);
    await page.evaluate(() => void (nodeOf('c-header').style.height = '95px'));
    // The header was changed directly and without a message from the server, so the bar has to
    // notice the new height by itself.
    await expect.poll(places).toEqual({ c: 0, bar: 95 });
  });

  test('a change during another one completes it', async () => {
    await open('change');
    await page.evaluate(() => {
      // Both messages go out in one call, so the second arrives while the first slide has hardly
      // begun.
      for (const selectedPage of [3, 0])
        server.send({ obj: 'tabs', id: 'updateElement', cnt: { selectedPage } });
    });
    await expect.poll(places).toEqual({ a: 0, bar: 50 });
    // The end of the first slide is told before the second selection, which shows that it was
    // completed and not dropped.
    expect(await told()).toEqual([...pageReport, 'onEndAnimation', ...pageReport, 'onEndAnimation']);
  });

  test('a finger pulls in the next page that a press would open, or lets it go', async () => {
    await open('swipe');
    // The step to 280 exceeds the 10 px of slack and becomes the new start. The 80 px from there
    // to 200 are less than half of 400, so "a" comes back.
    await swipe(
      page,
      [
        [300, 300],
        [280, 300],
        [200, 300],
      ],
      150,
    );
    await expect.poll(places).toEqual({ a: 0, bar: 50 });
    // A swipe that is let go reports nothing, as the selection never changed.
    expect(await told()).toEqual([]);
    // The release has called preventClick, and a new swipe does not begin while clicks are still
    // held back.
    await page.waitForTimeout(300);
    // From 280 to 50 are 230 px, more than half the width, so the page changes.
    await swipe(
      page,
      [
        [300, 300],
        [280, 300],
        [50, 300],
      ],
      150,
    );
    await expect.poll(places).toEqual({ c: 0, bar: 80 });
    const events = await page.evaluate(() => server.events().map(({ content }) => content));
    // The pull leads from 0 straight to 3, past the page without content and the disabled one.
    expect(events).toMatchObject([
      { name: 'selectedPage', value: 3 },
      { oldPage: 0, newPage: 3 },
    ]);
  });

  test('a second finger does not leave the pages halfway', async () => {
    await open('swipe');
    // The same way as the successful pull above. A further press while the pages move must not
    // replace the stored state, or the release would find no side and leave them where they are.
    await swipeWithSecondFinger(page, [300, 280, 50], 300);
    await expect.poll(places).toEqual({ c: 0, bar: 80 });
  });
});
