import type { Frame, Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { serveLauncher } from '../../scripts/serve-launcher.mjs';
import { launchChromium } from '../setup/chromium.ts';
import { describeOnPhone } from './launcher.ts';

declare global {
  /** In an app's frame. */
  var hosted: {
    heard: { id: string; content: any }[];
    ask(plugin: string, id: string, cnt?: object): void;
  };
  /** In the launcher: what the phone's plugin reports to. */
  var beaconDelegate: Record<string, (report: object) => void>;
}

const app = `<!doctype html><script>
  hosted = {
    heard: [],
    ask: (plugin, id, cnt) => parent.postMessage({ obj: 'device-' + plugin, id, cnt }, '*'),
  };
  addEventListener('message', ({ data }) => hosted.heard.push(data));
  parent.postMessage({ viewmsg: 'appStarted', params: {} }, '*');
</script>`;

/** A launcher on a phone with beacons around it. */
const config = `
  Shell.config.plugins = { Beacon: {}, Geolocation: {} };
  document.addEventListener('deviceready', () => {
    const done = async () => {};
    cordova.plugins = {
      locationManager: {
        Delegate: function () {},
        BeaconRegion: function (identifier, uuid) { Object.assign(this, { identifier, uuid }); },
        setDelegate: (delegate) => (globalThis.beaconDelegate = delegate),
        startMonitoringForRegion: done,
        stopMonitoringForRegion: async () => { throw new Error('The other app still watches it'); },
      },
    };
  });
`;

describeOnPhone('two apps in the launcher', () => {
  const release: (() => unknown)[] = [];
  afterAll(async () => {
    for (const end of release.toReversed()) await end();
  });

  test('follow the same things; when one stops, the other still hears', async () => {
    const files: Record<string, string> = { '/js/config.js': config, '/app.html': app };
    const { origin, server } = await serveLauncher(0, async (address) => files[address]);
    release.push(() => server.close());
    const browser = await launchChromium();
    release.push(() => browser.close());
    const context = await browser.newContext({
      permissions: ['geolocation'],
      geolocation: { latitude: 45, longitude: 9 },
    });
    const page = await context.newPage();
    await page.goto(origin);
    const complaints: string[] = [];
    page.on('console', (message) => message.type() === 'error' && complaints.push(message.text()));
    await page.locator('#wrapper').waitFor();

    const region = { identifier: 'hut', uuid: 'u1' };
    const [first, second] = [await start(page, origin, 'Uno'), await start(page, origin, 'Due')];
    for (const frame of [first, second]) {
      await frame.evaluate((beacon) => {
        hosted.ask('geolocation', 'watchPosition');
        hosted.ask('beacon', 'startMonitoringForRegion', { beacon });
      }, region);
    }
    const places = (frame: Frame): Promise<number[]> =>
      frame.evaluate(() =>
        hosted.heard
          .filter(({ id, content }) => id === 'onPosition' && content.latitude)
          .map(({ content }) => content.latitude),
      );
    await context.setGeolocation({ latitude: 46, longitude: 9 });
    for (const frame of [first, second]) await expect.poll(() => places(frame)).toContain(46);

    await page.waitForFunction('globalThis.beaconDelegate');
    const enter = (): Promise<void> =>
      page.evaluate((place) => beaconDelegate['didEnterRegion']!({ region: place }), region);
    const entered = (frame: Frame): Promise<number> =>
      frame.evaluate(() => hosted.heard.filter(({ id }) => id === 'onEnterRegion').length);
    await enter();
    await expect.poll(() => entered(first)).toBe(1);
    await page.evaluate(`AppMan.stopApp('Uno')`);
    await enter();
    await expect.poll(() => entered(second)).toBe(1);
    await context.setGeolocation({ latitude: 47, longitude: 9 });
    await expect.poll(() => places(second)).toContain(47);
    expect(complaints).toEqual([]);
  });
});

async function start(page: Page, origin: string, name: string): Promise<Frame> {
  await page.evaluate(
    ([app, url]) => {
      const { AppMan } = globalThis as any;
      AppMan.changeApps([{ name: app, online: true, url }], { isOwn: true });
      AppMan.startApp(app);
    },
    [name, `${origin}/app.html`],
  );
  const frame = (await (await page.waitForSelector(`iframe#${name}`)).contentFrame())!;
  await frame.waitForFunction('globalThis.hosted');
  return frame;
}
