import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { loader, pageScript } from '../../../../scripts/build/page-scripts.mjs';
import { styleSheet } from '../../../../scripts/build/style-sheet.mjs';
import { describeInChromium, launchChromium, scriptOf } from '../../../../test/setup/chromium.ts';
import type {} from '../../../../test/setup/hosted-maps.ts';
import { replaceObjProps } from '../../../server/core/text/style-values.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import type { UiEvent } from '../../../shared/wire/ui-event.ts';
import { mapRequirements } from '../../../shared/widgets/requirements.ts';

declare global {
  /** What the client has sent since the last look: the event and its content. */
  var told: () => [string, unknown][];
  var pause: (ms: number) => Promise<void>;
  var send: (command: UiCommand) => void;
  /** Runs an operation of the map. */
  var ask: (id: string, ...params: unknown[]) => void;
  var update: (cnt: object) => void;
}

const service = 'https://maps.googleapis.com/maps/api/js';
const center = { lat: 45.5, lng: 9.5 };

/** Made as the build makes them. */
const files: Record<string, string> = {};

async function makeFiles(): Promise<void> {
  const date = await pageScript(['npm/moment', 'npm/moment-timezone'], { first: loader, run: false });
  const client = await pageScript(['entries/client'], { given: date.packed });
  files['/client.js'] = date.text + client.text;
  for (const name of ['library', 'leaflet', 'gmap']) {
    const script = await pageScript([`entries/objects/gmap/${name}`], { given: client.packed });
    files[`/objects/gmap/${name}.js`] = script.text;
  }
  files['/objects/wrappers/map/map.css'] = await styleSheet('src/client/wrappers/map/map.css');
  files['/service.js'] = await scriptOf('test/setup/hosted-maps.ts');
}

describeInChromium('a map', () => {
  let browser: Browser;
  /** Addresses outside the site that the page has asked for. */
  let asked: string[];

  beforeAll(async () => {
    [browser] = await Promise.all([launchChromium(), makeFiles()]);
  });
  afterAll(() => browser?.close());

  /** A page with a client, for which this script stands at the address of the hosted service. */
  async function openPage(script = files['/service.js']!): Promise<Page> {
    const page = await browser.newPage({ viewport: { width: 400, height: 400 } });
    asked = [];
    await page.route('**', (route) => {
      const { host, pathname, href } = new URL(route.request().url());
      const type = pathname.split('.')[1];
      if (host === 'club.test') {
        const contentType = { js: 'text/javascript', css: 'text/css' }[type!] ?? 'text/html';
        return route.fulfill({ contentType, body: files[pathname] ?? '<div id="app-ui">' });
      }
      asked.push(href);
      if (href.startsWith(service) && script) return route.fulfill({ body: script });
      if (type !== 'svg') return route.abort();
      return route.fulfill({
        contentType: 'image/svg+xml',
        body: '<svg xmlns="http://www.w3.org/2000/svg"/>',
      });
    });
    await page.exposeFunction('pause', (ms: number) => page.clock.runFor(ms));
    await page.goto('http://club.test/');
    await page.addScriptTag({ url: '/client.js' });
    await page.evaluate(() => {
      const sent: UiEvent[] = [];
      const { setProxy, createApp } = Client as unknown as Record<string, (proxy?: object) => void>;
      setProxy!({ send: (_: unknown, events: UiEvent[]) => void sent.push(...events) });
      createApp!();
      Client.useAnimationFrame = false;
      const send = (command: UiCommand): void => Client.mainFrame.processRequest([command]);
      Object.assign(globalThis, {
        send,
        told: () => sent.splice(0).map(({ id, content }) => [id, content]),
        ask: (id: string, ...params: unknown[]) => send({ obj: 'map', id, cnt: { params } }),
        update: (cnt: object) => send({ obj: 'map', id: 'updateElement', cnt }),
      });
    });
    return page;
  }

  /** Opens a screen with a map, as a session with these theme parameters sends it. */
  async function show(page: Page, theme: Record<string, string>, properties: object = {}): Promise<void> {
    const req = { ...mapRequirements };
    replaceObjProps(req, theme);
    const events = ['onClick', 'onChange', 'onError'];
    const style = { height: '300px' };
    const map = { id: 'map', class: 'Gmap', visible: true, center, style, events, ...properties };
    await page.evaluate(
      (view) => {
        for (const { values } of globalThis.google?.maps.drawn.splice(0) ?? []) values['map'] = null;
        for (const old of [...Client.mainFrame.views]) old.close();
        told();
        send({ id: 'openView', cnt: view });
      },
      { id: 'view', type: 'view', req, elements: [map] },
    );
    await page.waitForFunction(() => 'map' in Client.eleMap);
  }

  /** Shows a map that asks for the hosted service. Once it has come to rest, time passes only in a `pause`. */
  async function showHosted(page: Page, properties?: object): Promise<Page> {
    await page.clock.resume();
    await show(page, { gmapKey: 'key=a' }, properties);
    await page.clock.pauseAt(await page.evaluate(() => Date.now() + 60_000));
    await page.clock.runFor(500);
    return page;
  }

  let hosted: Page | undefined;

  /** A new map of the hosted service, in a page that the tests share. */
  const hostedMap = async (): Promise<Page> => showHosted((hosted ??= await openPage()));

  /** Waits until the page has told of an event, and gives all that it has told. */
  async function toldUntil(page: Page, last: string): Promise<unknown[][]> {
    const events: unknown[][] = [];
    const ids = async (): Promise<unknown[]> => {
      events.push(...(await page.evaluate(() => told())));
      return events.map(([id]) => id);
    };
    await expect.poll(ids).toContain(last);
    return events;
  }

  test('comes from the hosted service when there is a key, as soon as its library has called back', async () => {
    const page = await openPage();
    await show(page, { gmapKey: 'key=abc_1' }, { zoom: '0', options: { minZoom: 2 } });
    const query = 'libraries=places&callback=Client.callback&v=3.31&key=abc_1';
    expect(asked).toEqual([`${service}?${query}`]);
    const seen = await page.evaluate(() => [
      google.maps.drawn[0]!.values,
      document.getElementById(btoa('map'))!.innerText,
    ]);
    const options = { minZoom: 2, zoom: 0, center, mapTypeId: 'roadmap', gestureHandling: 'greedy' };
    expect(seen).toEqual([options, 'map']);
  });

  test('tells where the user goes, once it rests there, and not what the server has set', async () => {
    const page = await hostedMap();
    const seen = await page.evaluate(async () => {
      const { drawn } = google.maps;
      const steps: unknown[] = [];
      const step = async (): Promise<void> => {
        await pause(250);
        steps.push(told().map(([, content]) => (content as { value?: unknown })?.value));
      };
      await step();
      update({ zoom: '12.7', center: { lat: 1, lng: 1 }, type: 'SATELLITE', options: { tilt: 0 } });
      update({ zoom: 0 });
      await step();
      for (const lat of [2, 3, 4]) drawn[0]!.setOptions({ center: { lat, lng: 1 } });
      await step();
      update({ address: 'Roma' });
      await step();
      update({ address: 'slow' });
      update({ center: { lat: 5, lng: 5 } });
      await step();
      const { zoom, center: place, mapTypeId } = drawn[0]!.values;
      return { steps, last: [zoom, place, mapTypeId] };
    });
    const moved = (lat: number, lng: number) => [{ lat, lng }, undefined];
    expect(seen.steps).toEqual([[], [], moved(4, 1), moved(41.9, 12.5), []]);
    expect(seen.last).toEqual([12, { lat: 5, lng: 5 }, 'satellite']);
  });

  test('markers come, change and go; their info windows lead to the screen', async () => {
    const page = await hostedMap();
    const seen = await page.evaluate(async () => {
      const shown = () =>
        google.maps.drawn
          .filter(({ kind, values }) => kind === 'Marker' && values['map'])
          .map(
            ({ values }) =>
              `${values['id']} ${values['title']} ${values['position'].lat} ${values['animation']}`,
          );
      const steps: unknown[] = [];
      const content = '<p><a onclick="run()"><b>Giro</b></a><script>run()</script></p>';
      ask('addMarker', 'a', { lat: 0, lng: 1 }, { animation: 'drop', infowindow: { content } });
      ask('addMarker', 'a', '{"lat":2,"lng":1}', 'Second');
      ask('addMarker', 'b', 'Roma');
      ask('addMarker', 'c', 'nowhere');
      ask('addMarker', 'd', { lat: null, lng: null });
      await pause(50);
      steps.push(shown());
      const [first] = google.maps.drawn.filter(({ kind }) => kind === 'Marker');
      first!.fire('click');
      const window = google.maps.drawn.find(({ kind }) => kind === 'InfoWindow')!;
      const info = window.values['content'] as HTMLElement;
      steps.push(info.innerHTML.replace(/ (role|tabindex)="\w+"/g, ''));
      info.querySelector('b')!.click();
      ask('removeMarker', 'a');
      ask('setMarkerAnimation', 'a', 'bounce', 50);
      ask('setMarkerIcon', 'a', 'pin.png');
      steps.push(shown());
      await pause(80);
      steps.push(shown());
      ask('deleteMarkers');
      ask('addMarker', '', { lat: 3, lng: 1 });
      steps.push(
        shown().map((text) => text.replace(/0\.\d+/, '0.…')),
        told(),
      );
      return steps;
    });
    expect(seen).toEqual([
      ['a undefined 0 2', 'a Second 2 undefined', 'b undefined 41.9 undefined'],
      '<p><a rel="noopener"><b>Giro</b></a></p>',
      ['a Second 2 1', 'b undefined 41.9 undefined'],
      ['a Second 2 null', 'b undefined 41.9 undefined'],
      ['M0.… undefined 3 undefined'],
      [
        ['onClickMarker', 'a'],
        ['onClick', { target: 'a' }],
      ],
    ]);
  });

  test('lines keep their options while they are hidden, and the map shows as much of them as it is told', async () => {
    const page = await hostedMap();
    const seen = await page.evaluate(() => {
      const path = [0, 1, 2, 3].map((lat) => ({ lat, lng: 0 }));
      ask('polyLine', { path });
      ask('polyLine', { id: 'a', path: [] });
      ask('polyLine', { id: 'a', path, strokeColor: 'red', setBounds: [1, 9] });
      ask('polyLine', { id: 'a' });
      const { drawn } = google.maps;
      const hidden = drawn[1]!.values['map'];
      ask('polyLine', { id: 'a', path: path.slice(2) });
      const { strokeColor, map, path: now } = drawn[1]!.values;
      const fitted = (drawn[0]!.values['fitted'] as { lat: number }[]).map(({ lat }) => lat);
      return [drawn.length, hidden, strokeColor, map === drawn[0], now.length, fitted];
    });
    expect(seen).toEqual([2, null, 'red', true, 2, [1, 2, 3]]);
  });

  test('answers every question once, also when the service refuses', async () => {
    const page = await hostedMap();
    const seen = await page.evaluate(async () => {
      const questions: [string, unknown][] = [
        ['geocodeLocation', 'Roma'],
        ['geocodeLocation', { lat: 1, lng: 2 }],
        ['geocodeLocation', 'nowhere'],
        ['geocodeLocation', 'denied'],
        ['getPlacePredictions', { input: 'refused' }],
        ['getQueryPredictions', { input: 'bar', location: { latLng: { lat: 1, lng: 2 } } }],
        ['getDirections', null],
        ['getDirections', {}],
        ['getDirections', { origin: 'Roma', destination: 'nowhere', show: true }],
      ];
      const { requests } = google.maps;
      requests.length = 0;
      const answers: unknown[] = [];
      for (const [name, request] of questions) {
        ask(name, request, name);
        await pause(20);
        answers.push(
          told().map(([id, content]) => {
            const { res, cbId, location } = content as Record<string, unknown>;
            const first = (res as { geometry?: { location: unknown } }[])?.[0];
            return id === 'cb' ? [cbId, first?.geometry?.location ?? res] : location;
          }),
        );
      }
      return { answers, requests: requests.filter((_, place) => place < 2 || place > 4) };
    });
    const rome = { lat: 41.9, lng: 12.5 };
    expect(seen.answers).toEqual([
      [['geocodeLocation', rome]],
      [['geocodeLocation', rome]],
      [['geocodeLocation', []]],
      ['geocodeLocation', ['geocodeLocation', []]],
      ['getPlacePredictions', ['getPlacePredictions', []]],
      [['getQueryPredictions', rome]],
      [['getDirections', {}]],
      [['getDirections', {}]],
      [['getDirections', {}]],
    ]);
    expect(seen.requests).toEqual([
      { address: 'Roma' },
      { location: { lat: 1, lng: 2 } },
      { input: 'bar', location: { lat: 1, lng: 2 } },
      { origin: 'Roma', destination: 'nowhere', travelMode: 'DRIVING' },
    ]);
  });

  test('answers also when the service keeps silent', async () => {
    const page = await hostedMap();
    await page.evaluate(() => ask('nearbySearch', { location: 'silent' }, 'id'));
    await page.clock.fastForward(15_000);
    const late = await page.evaluate(() => told().map(([id]) => id));
    expect(late).toEqual(['onError', 'cb']);
  });

  test('shows a route until another one is not to be shown', async () => {
    const page = await hostedMap();
    const seen = await page.evaluate(async () => {
      const states: unknown[] = [];
      for (const show of [{ draggable: true }, undefined, true]) {
        ask('getDirections', { origin: 'Roma', destination: { lat: 1, lng: 1 }, show }, 'id');
        await pause(20);
        const routes = google.maps.drawn.filter(({ kind }) => kind === 'DirectionsRenderer');
        states.push(routes.map(({ values }) => [values['draggable'], Boolean(values['map'])]));
      }
      return states;
    });
    expect(seen).toEqual([[[true, true]], [[true, false]], [[true, true]]]);
  });

  test('is laid out again once for several changes of its place', async () => {
    const page = await hostedMap();
    const seen = await page.evaluate(async () => {
      let layouts = 0;
      google.maps.drawn[0]!.addListener('resize', () => layouts++);
      const counts: number[] = [];
      for (const _ of ['first', 'second']) {
        ask('resizeMap');
        update({ visible: true });
        ask('resizeMap');
        await pause(200);
        counts.push(layouts);
      }
      return counts;
    });
    expect(seen).toEqual([1, 2]);
  });

  test.each([
    ['can not come', '', {}, ['onUpdateElementError undefined']],
    ['is refused', undefined, { options: { refuse: true } }, []],
  ])('that %s leaves the screen working', async (_, script, properties, traced) => {
    const page = await showHosted(await openPage(script), properties);
    const seen = await page.evaluate(async () => {
      ask('addMarker', 'a', { lat: 1, lng: 1 });
      update({ zoom: 3, marker: true, className: 'wide' });
      ask('geocodeLocation', 'Roma', 'id');
      await pause(20);
      const events = told().map(([id, content]) => `${id} ${(content as { location?: string }).location}`);
      return [...events, document.querySelectorAll('.wide').length];
    });
    expect(seen).toEqual([...traced, 'onError initMap', 'onError geocodeLocation', 'cb undefined', 1]);
  });

  test('is drawn from tiles when there is no key, and searching says that it can not', async () => {
    const tiles = `tiles=${encodeURIComponent('https://tiles.test/{z}/{x}/{y}.svg')}`;
    const page = await openPage();
    await show(page, { gmapKey: 'key=', mapTiles: tiles }, { zoom: 10, visible: false });
    await page.evaluate(() => update({ visible: true }));
    await page.waitForSelector('.leaflet-tile-loaded');
    await page.evaluate(() => new Promise((done) => void setTimeout(done, 400))); // after the map's own timers
    expect(asked.every((address) => address.startsWith('https://tiles.test/10/'))).toBe(true);
    await page.evaluate((position) => {
      ask('addMarker', 'a', position, { infowindow: { content: '<a>Giro</a>' } });
      ask('polyLine', { id: 'l', path: [position, { lat: 0, lng: 0 }], strokeColor: 'red' });
    }, center);
    await page.mouse.click(200, 140); // the marker's picture stands on the middle of the map
    await page.click('text=Giro');
    await page.locator('.map-marker').press('Enter');
    await page.evaluate(() => ask('geocodeLocation', 'Roma', 'id'));
    const events = await toldUntil(page, 'cb');
    await page.evaluate(() => ask('removeMarker', 'a'));
    expect(events.filter(([id]) => id !== 'chgProp' && id !== 'onChange')).toEqual([
      ['onClickMarker', 'a'],
      ['onClick', { target: 'a' }],
      ['onClickMarker', 'a'],
      ['onError', expect.objectContaining({ location: 'geocodeLocation', name: 'NoService' })],
      ['cb', { res: [], cbId: 'id' }],
    ]);
    expect(await page.locator('.map-pin, .leaflet-popup:not([style*="opacity: 0"])').count()).toBe(0);
    await drag(page);
    expect(await toldUntil(page, 'onChange')).toEqual([
      ['chgProp', expect.objectContaining({ name: 'center' })],
      ['onChange', undefined],
    ]);
    await page.mouse.click(200, 150);
    const point = { lat: expect.any(Number), lng: expect.any(Number) };
    expect(await toldUntil(page, 'onClick')).toContainEqual(['onClick', point]);
  });

  test('says that it stays blank when no tiles come', async () => {
    const page = await openPage();
    await show(page, { gmapKey: 'key=', mapTiles: 'tiles=https://gone.test/{z}.png' });
    const failure = expect.objectContaining({ location: 'tiles' });
    expect(await toldUntil(page, 'onError')).toEqual([['onError', failure]]);
  });

  async function drag(page: Page): Promise<void> {
    await page.mouse.move(200, 200);
    await page.mouse.down();
    await page.mouse.move(150, 120, { steps: 5 });
    await page.waitForTimeout(200); // without a swing at the end
    await page.mouse.up();
  }
});
