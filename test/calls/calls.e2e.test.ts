import http from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Browser, Page } from 'playwright-core';
import { Server } from 'socket.io';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { serveCalls } from '../../src/host/sockets/calls.ts';
import { readSettings } from '../../src/host/settings.ts';
import { describeInChromium, launchChromium, scriptOf } from '../setup/chromium.ts';

const allEvents = ['onChange', 'onIncomingCall', 'onError', 'onStartCall', 'onEndCall'];

/** Whose picture a page shows, and whether camera and microphone are on. */
interface Pictures {
  local: boolean;
  remote: boolean;
  tracks: string;
}

describeInChromium('calls', () => {
  let browser: Browser;
  let script: string;
  const server = http.createServer((_, response) => {
    response.setHeader('Content-Type', 'text/html').end('<!doctype html><body></body>');
  });
  const io = new Server(server);

  beforeAll(async () => {
    serveCalls(io, readSettings({}));
    await new Promise<void>((done) => server.listen(0, done));
    script = await scriptOf('test/calls/page.ts');
    browser = await launchChromium(['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream']);
  });
  afterAll(async () => {
    await browser.close();
    await io.close();
  });

  /** A client in a browser of its own. */
  const openPage = async (): Promise<Page> => {
    const page = await browser.newPage();
    await page.goto(`http://localhost:${(server.address() as AddressInfo).port}/club/`);
    await page.addScriptTag({ content: script });
    await page.addStyleTag({ path: 'src/client/base/base.css' });
    await page.evaluate(() => {
      new FakeServer();
    });
    return page;
  };
  const openWidget = async (definition: object = {}): Promise<Page> => {
    const page = await openPage();
    const widget = { id: 'call', class: 'WebRTC', events: [...allEvents], ...definition };
    await page.evaluate((given) => screenServer.open(given), widget);
    return page;
  };
  /** Waits for an event of that name, or a change of that property, and gives its content or the new value. */
  const next = async (page: Page, wanted: string): Promise<unknown> => {
    const found = await page.waitForFunction((id) => {
      const events = screenServer.received.flat();
      const place = events.findIndex(
        (event) => event.id === id || (event.content as { name?: string } | undefined)?.name === id,
      );
      if (place < 0) return undefined;
      screenServer.received.splice(0, Infinity, events.slice(place + 1));
      return { content: events[place]!.content };
    }, wanted);
    const { content } = (await found.jsonValue()) as { content: { value?: unknown } };
    return content?.value ?? content;
  };
  const update = (page: Page, cnt: object): Promise<void> =>
    page.evaluate((given) => screenServer.send({ obj: 'call', id: 'updateElement', cnt: given }), cnt);
  const run = (page: Page, id: string): Promise<void> =>
    page.evaluate((operation) => screenServer.send({ obj: 'call', id: operation }), id);
  const pictures = (page: Page): Promise<Pictures> =>
    page.evaluate(() => {
      const [local, remote] = [...document.querySelectorAll('video')] as [HTMLVideoElement, HTMLVideoElement];
      const tracks = (local.srcObject as MediaStream | null)?.getTracks() ?? [];
      const live = tracks.filter(({ readyState, enabled }) => readyState === 'live' && enabled);
      const kinds = live.map(({ kind }) => kind).sort();
      return { local: local.videoWidth > 0, remote: remote.videoWidth > 0, tracks: kinds.join() };
    });
  const until = async (page: Page, expected: Partial<Pictures>): Promise<void> => {
    await expect.poll(() => pictures(page)).toMatchObject(expected);
  };

  test('two clients see each other until one hangs up', async () => {
    const [one, other] = await Promise.all([openWidget(), openWidget()]);
    await update(one, { peerId: await next(other, 'peerId') });
    const start = { obj: 'call', id: 'startCall' };
    await one.evaluate((command) => screenServer.send(command, command), start); // a double click is one call
    await next(other, 'onIncomingCall');
    await run(other, 'startCall');
    for (const page of [one, other]) {
      await next(page, 'onStartCall');
      await until(page, { local: true, remote: true, tracks: 'audio,video' });
    }
    await run(other, 'endCall');
    for (const page of [one, other]) {
      await next(page, 'onEndCall');
      await until(page, { tracks: '' });
    }
  });

  test('a picture is added to a call that began without one, and a third caller hears that the line is busy', async () => {
    const [one, other, third] = await Promise.all([
      openWidget({ sendVideo: false }),
      openWidget({ sendVideo: false, autoRespond: true }),
      openWidget(),
    ]);
    const id = await next(other, 'peerId');
    for (const page of [one, third]) await update(page, { peerId: id });
    await run(one, 'startCall');
    await next(one, 'onStartCall');
    await until(other, { remote: false, tracks: 'audio' });
    await update(one, { sendVideo: true });
    await until(other, { remote: true });
    await update(one, { sendVideo: false });
    await until(one, { tracks: 'audio' });

    await run(third, 'startCall');
    await next(third, 'onEndCall');
    await until(third, { tracks: '' });
    await until(other, { tracks: 'audio' });
    await one.goto('about:blank');
    await next(other, 'onEndCall');
  });

  test('a widget that closes leaves camera and microphone, and nobody answers there', async () => {
    const [one, other] = await Promise.all([openWidget(), openWidget({ autoRespond: true })]);
    await update(one, { peerId: await next(other, 'peerId') });
    await run(one, 'startCall');
    await next(one, 'onStartCall');
    const track = await other.evaluateHandle(() => {
      const { localStream } = elementOf('call') as unknown as { localStream: MediaStream };
      return localStream.getVideoTracks()[0]!;
    });
    await other.evaluate(() => screenServer.send({ id: 'closeView', cnt: { id: 'view' } }));
    expect(await track.evaluate(({ readyState }) => readyState)).toBe('ended');
    await next(one, 'onEndCall');
    await run(one, 'startCall');
    expect(await next(one, 'onError')).toBe('peer-unavailable');
  });

  test('the clients of a shared session talk in a popup', async () => {
    const [owner, guest] = await Promise.all([openPage(), openPage()]);
    const settings = { ownerStream: 'a', guestStream: 'av', clientRole: 'ro' };
    const join = (page: Page, client: string): Promise<void> =>
      page.evaluate(
        (cnt) => {
          for (const script of ['objects/base/webrtc', 'objects/base/peer']) {
            screenServer.frame.requireMap.set(script, 'complete');
          }
          screenServer.send({ id: 'setClientProperties', cnt });
        },
        { settings, client },
      );
    const popup = (page: Page): Promise<string | undefined> =>
      page.evaluate(() => {
        const node = document.querySelector('.rtc-popup-default');
        return node ? getComputedStyle(node).display : undefined;
      });
    await join(guest, 'guest');
    await join(owner, 'owner');
    const peerId = await next(owner, 'ownerPeerId');
    await guest.evaluate((cnt) => screenServer.send({ id: 'callOwner', cnt }), peerId);
    await until(owner, { remote: true, tracks: 'audio' });
    expect([await popup(owner), await popup(guest)]).toEqual(['flex', 'flex']);

    await guest.click('.rtc-icon[aria-label="Video"]');
    await until(guest, { tracks: 'audio' });
    await guest.click('.rtc-icon[aria-label="Close"]');
    await guest.waitForURL('about:blank');
    await expect.poll(() => pictures(owner)).toMatchObject({ tracks: '' });
    await owner.click('.rtc-icon[aria-label="Close"]');
    await next(owner, 'closeAllGuests');
    await owner.evaluate(() => screenServer.send({ id: 'closeGuest' }));
    expect(await popup(owner)).toBeUndefined();
  });
});
