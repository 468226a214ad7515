import type { Browser, Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { eventi, fillRides } from '../../../../test/datamap/events-screen.ts';
import { describeInChromium, launchChromium } from '../../../../test/setup/chromium.ts';
import { openIonPage } from '../../../../test/setup/ion-browser.ts';
import { joinPage, startJoined } from '../../../../test/setup/joined-page.ts';
import { FakeClient, sent, startProcess } from '../../../../test/setup/session.ts';
import { useSQLite } from '../../../../test/setup/sqlite.ts';
import { publish } from '../../core/namespace.ts';
import { Session, setSessionClass } from '../../core/session/session.ts';
import type { Definition } from '../../core/ui/definition.ts';
import { screen } from '../../core/ui/view.ts';

const { p, query } = eventi;
const tree = [
  { class: 'IonItem', children: [{ class: 'IonAutoComplete', name: 'giro', label: 'Giro' }] },
  { class: 'DataMap', name: 'giri', p, feeds: { giro: ['Codice', 'Titolo'] } },
] as const satisfies readonly Definition[];
class RideChoice extends screen(tree) {}
publish('Test.RideChoice', RideChoice);

useSQLite();

describeInChromium('a field that searches in a table', () => {
  let browser: Browser;
  let page: Page;
  let client: FakeClient;
  let field: Locator;
  let place: number;

  beforeAll(async () => {
    await fillRides(20);
    browser = await launchChromium();
  });
  afterAll(() => browser?.close());
  beforeEach(async () => {
    startProcess();
    setSessionClass(Session);
    client = new FakeClient();
    await client.start();
    page = await openIonPage(browser);
    field = page.getByLabel('Giro');
    await joinPage(page, () => client);
    await load();
  });

  async function load(): Promise<void> {
    place = sent.length;
    await startJoined(page, client.cid);
  }
  /** Carries what the server side has sent to the page, and gives the field's text. */
  async function text(): Promise<string> {
    const commands = client.commandsSince(place);
    place = sent.length;
    if (commands.length) await page.evaluate((list) => screenServer.send(...list), commands);
    return (await field.count()) ? field.inputValue() : 'none';
  }
  async function choose(name: string): Promise<void> {
    await field.pressSequentially(name);
    const offered = async (): Promise<string[]> => [
      await text(),
      ...(await page.getByRole('option').allTextContents()),
    ];
    await expect.poll(offered).toEqual([name, name]);
    await field.press('Enter');
  }

  test('bears the right names after a search, also when the page is loaded again', async () => {
    const { giri, giro } = client.session.show(RideChoice);
    giri.query = query;
    giri.load();
    await expect.poll(text).toBe('');
    await choose('Giro 12');
    await expect.poll(async () => [await text(), giro.value, giri.length]).toEqual(['Giro 12', 12, 20]);
    giro.value = 7;
    await expect.poll(text).toBe('Giro 7');
    await load();
    await client.start();
    await expect.poll(text).toBe('Giro 7');
  });

  test('finds rows whose query has come after it', async () => {
    const { giri, giro } = client.session.show(RideChoice);
    await expect.poll(text).toBe('');
    giri.query = query;
    await choose('Giro 12');
    await expect.poll(async () => [await text(), giro.value, giri.length]).toEqual(['Giro 12', 12, 1]);
  });
});
