import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { eventi, fillRides, riga } from '../../../../test/datamap/events-screen.ts';
import { describeInChromium, launchChromium, scriptOf } from '../../../../test/setup/chromium.ts';
import { joinPage, startJoined } from '../../../../test/setup/joined-page.ts';
import { FakeClient, sent, startProcess } from '../../../../test/setup/session.ts';
import { useSQLite } from '../../../../test/setup/sqlite.ts';
import { publish } from '../../core/namespace.ts';
import { Session, setSessionClass } from '../../core/session/session.ts';
import type { Definition, HandlersOf } from '../../core/ui/definition.ts';
import { screen } from '../../core/ui/view.ts';
import type { InRow } from './definition.ts';

const box = { class: 'Container', name: 'lista', style: { width: '300px', height: '200px' } } as const;
const pages = { dataPagingMode: 1, dataPageSize: 100, dataPagingPreCount: true } as const;

/** Thousands of rows, of which the browser and the server side hold some. */
const tree = [
  { ...box, children: [{ ...riga, style: { height: '40px' } }] },
  { ...eventi, ...pages, useWindow: true },
] as const satisfies readonly Definition[];
class LongRideList extends screen(tree) implements HandlersOf<typeof tree> {
  partecipa(_event: unknown, { row }: InRow<LongRideList['eventi']>): void {
    row.Posti = row.Posti! - 1;
  }
  componi(): void {}
}
publish('Test.LongRideList', LongRideList);

useSQLite();

describeInChromium('a list of rows in a browser', () => {
  let browser: Browser;
  let page: Page;
  let client: FakeClient;
  let place = 0;

  beforeAll(async () => {
    await fillRides(2000);
    startProcess();
    setSessionClass(Session);
    browser = await launchChromium();
    page = await browser.newPage();
    client = new FakeClient();
    await client.start();
    await joinPage(page, () => client);
    await page.addScriptTag({ content: await scriptOf('test/setup/client-page.ts') });
    await startJoined(page, client.cid);
  });
  afterAll(() => browser?.close());

  /** Carries what the server side has sent to the page, and gives the rows that are in view then. */
  async function rows(): Promise<string[]> {
    const commands = client.commandsSince(place);
    place = sent.length;
    if (commands.length) await page.evaluate((list) => screenServer.send(...list), commands);
    return page.evaluate(() =>
      [30, 100, 180].map((y) => {
        const spans = document.elementFromPoint(20, y)?.closest('[role=listitem]')?.querySelectorAll('span');
        return [...(spans ?? [])].map((span) => span.innerText).join(': ');
      }),
    );
  }
  const inView = () => expect.poll(rows);

  test('shows those in view, wherever the user goes, and a button changes its own', async () => {
    client.session.show(LongRideList);
    await inView().toEqual(['Giro 0: 3', 'Giro 2: 3', 'Giro 4: 3']);
    await page.evaluate(
      () => (document.querySelector('.window-scroller')!.parentElement!.scrollTop = 40 * 1500),
    );
    await inView().toEqual(['Giro 1500: 3', 'Giro 1502: 3', 'Giro 1504: 3']);
    // Not with the mouse, whose press so soon after a scroll only stops the list.
    await page.getByText('Giro 1502').locator('..').getByRole('button').dispatchEvent('click');
    await inView().toContain('Giro 1502: 2');
    expect(await page.locator('[role=listitem]').count()).toBeLessThan(40);
  });
});
