import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../test/setup/chromium.ts';

interface Told {
  id: string;
  content: any;
}
declare global {
  var pluginPage: { told: Told[]; emulator: { postMessage(command: object): void } };
}

/** A page of the built app, with nothing but the client's runtime. */
const origin = 'http://localhost:1';
const html = `<!doctype html><script src="date.js"></script><script src="client.js"></script><script>
  pluginPage = { told: [] };
  pluginPage.emulator = new Client.ShellEmulator({ onMessage: (message) => pluginPage.told.push(message) });
</script><body>`;

describeInChromium('the browser sides of plugins', () => {
  let browser: Browser;
  beforeAll(async () => void (browser = await launchChromium()));
  afterAll(() => browser.close());

  async function open(permissions: string[] = [], others: Record<string, string> = {}): Promise<Page> {
    const geolocation = { latitude: 45.5, longitude: 0, accuracy: 10 };
    const context = await browser.newContext({ permissions, geolocation });
    const page = await context.newPage();
    page.setDefaultTimeout(10_000);
    await page.route('**', async (route) => {
      const { href, pathname } = new URL(route.request().url());
      const place = href.split('?', 1)[0]!;
      if (place in others) return route.fulfill({ contentType: 'text/javascript', body: others[place]! });
      if (!href.startsWith(origin)) return route.abort();
      if (pathname === '/') return route.fulfill({ contentType: 'text/html', body: html });
      return route.fulfill({ path: `dist/www${pathname}` });
    });
    await page.goto(origin);
    return page;
  }
  const send = (page: Page, plugin: string, id: string, cnt?: object): Promise<void> =>
    page.evaluate((command) => pluginPage.emulator.postMessage(command), {
      obj: `device-${plugin}`,
      id,
      cnt,
    });
  /** Asks and waits for the first answer. */
  async function ask(page: Page, plugin: string, id: string, cnt?: object): Promise<any> {
    const before = await page.evaluate(() => pluginPage.told.length);
    await send(page, plugin, id, cnt);
    return heard(page, `${id}CB`, before);
  }
  /** The first message with this id since some others. */
  async function heard(page: Page, id: string, before = 0): Promise<any> {
    const found = await page.waitForFunction(
      ([name, from]) => pluginPage.told.slice(from).find((message) => message.id === name),
      [id, before] as const,
    );
    return ((await found.jsonValue()) as Told).content;
  }
  test('a screen asks where it is, follows that, and stops', async () => {
    const page = await open(['geolocation']);
    const here = { latitude: 45.5, longitude: 0, accuracy: 10, speed: null, heading: null };
    expect((await ask(page, 'geolocation', 'getCurrentPosition')).result).toMatchObject(here);
    await send(page, 'geolocation', 'watchPosition');
    expect(await heard(page, 'onPosition')).toMatchObject(here);
    await send(page, 'backgroundLocation', 'configure', { options: { maxLocations: 1 } });
    await send(page, 'backgroundLocation', 'start');
    expect(await ask(page, 'backgroundLocation', 'isLocationEnabled')).toEqual({ result: true });

    // Chromium also reports a failure while its place changes.
    const positions = (id: string): Promise<number[]> =>
      page.evaluate(
        (name) =>
          pluginPage.told
            .filter((one) => one.id === name && !one.content.error)
            .map(({ content }) => content.latitude),
        id,
      );
    for (const latitude of [46, 47]) {
      await page.context().setGeolocation({ latitude, longitude: 0, accuracy: 10 });
      await expect.poll(() => positions('onLocation')).toContain(latitude);
      await send(page, 'geolocation', 'clearWatch');
    }
    expect(await positions('onPosition')).toEqual([45.5, 46]);

    const { result: stored } = await ask(page, 'backgroundLocation', 'getLocations');
    expect(stored).toMatchObject([{ latitude: 46, speed: null, id: expect.stringMatching(/^\d{1,3}$/) }]);
    await send(page, 'backgroundLocation', 'deleteLocation', { locationId: stored[0].id });
    expect(await ask(page, 'backgroundLocation', 'getValidLocations')).toEqual({ result: [] });
    await send(page, 'backgroundLocation', 'stop');
    expect(await ask(page, 'backgroundLocation', 'isLocationEnabled')).toEqual({ result: false });
  });

  test('whoever refuses to tell where he is says so to the app', async () => {
    const page = await open();
    const error = 'User denied the request for Geolocation.';
    expect(await ask(page, 'geolocation', 'getCurrentPosition')).toEqual({ error });
    await send(page, 'backgroundLocation', 'start');
    expect(await heard(page, 'onLocation')).toEqual({ error });
    expect(await ask(page, 'backgroundLocation', 'isLocationEnabled')).toEqual({ result: false });
  });
});
