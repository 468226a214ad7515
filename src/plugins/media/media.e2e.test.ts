import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startEchoServer } from '../../../test/files/echo-server.ts';
import { describeInChromium, launchChromium, scriptOf } from '../../../test/setup/chromium.ts';

declare global {
  var sounds: typeof import('../../../test/phone/media-page.ts').sounds;
}

describeInChromium('sounds', () => {
  let browser: Browser;
  let page: Page;
  let server: Awaited<ReturnType<typeof startEchoServer>>;

  beforeAll(async () => {
    const script = await scriptOf('test/phone/media-page.ts');
    server = await startEchoServer({ '/': '<body><script src="/page.js"></script>', '/page.js': script });
    browser = await launchChromium([
      '--use-fake-device-for-media-stream',
      '--use-fake-ui-for-media-stream',
      '--autoplay-policy=no-user-gesture-required',
    ]);
    page = await browser.newPage();
    await page.goto(server.origin);
  });
  afterAll(async () => {
    await browser.close();
    await server.stop();
  });

  test('of a phone: each app has its own, in the order of its commands, until it stops', async () => {
    const { calls, answers, events } = await page.evaluate(async () => {
      const { club, other, calls: noted } = globalThis.sounds;
      const src = 'a.m4a';
      club.tell('media', 'startRecord', { src, sampleRate: 16_000 });
      club.tell('media', 'stopRecord', { src });
      club.tell('media', 'play', { src, options: { numberOfLoops: 2 } });
      const found = [await club.ask('media', 'getDuration', { src }), await club.ask('media', 'play', {})];
      await other.ask('media', 'getDuration', { src });
      club.stop();
      await new Promise((done) => setTimeout(done));
      return { calls: noted, answers: found, events: club.sent.filter(({ id }) => id.startsWith('on')) };
    });
    expect(calls).toEqual([
      ['open', '/fs/Club/a.m4a'],
      ['startRecord', 16_000],
      ['stopRecord'],
      ['play', { numberOfLoops: 2 }],
      ['duration'],
      ['open', '/fs/Other/a.m4a'],
      ['duration'],
      ['release'],
    ]);
    expect(answers).toEqual([{ result: 12 }, { error: 'No media specified' }]);
    expect(events).toMatchObject([{ id: 'onStatusChange', content: { src: 'a.m4a', status: 2 } }]);
  });

  test('of a phone are files that can be sent and loaded', async () => {
    const answers = await page.evaluate(async () => {
      const { club, keep } = globalThis.sounds;
      const ask = async (method: string, params: object) => {
        const { result, error } = await club.ask('media', method, params);
        return result ?? error;
      };
      await keep('b.m4a', 'sound');
      const src = 'b.m4a';
      const none = { src: 'none.m4a' };
      const found = {
        size: [await ask('size', { src }), await ask('size', none)],
        exists: [await ask('exists', { src }), await ask('exists', none)],
        offline: await ask('upload', { src }),
        toOthers: JSON.parse(
          (await ask('upload', { src, options: { url: '/echo?a=1', cmd: 'b=2' } })).response,
        ),
        home: {},
        download: await ask('download', { src: 'c.m4a', url: '/large' }),
        url: await ask('url', { src }),
        remove: [await ask('remove', { src }), await ask('remove', { src })],
      };
      Object.assign(club, { isOnline: true, url: `${location.origin}/echo?x=1`, sid: 's1' });
      await keep('b.m4a', 'sound');
      found.home = JSON.parse((await ask('upload', { src })).response);
      return found;
    });
    const file = { field: 'file', name: 'b.m4a', type: 'audio/m4a' };
    const files = `filesystem:${server.origin}/persistent/fs/Club/`;
    expect(answers).toMatchObject({
      size: [5, 'FILE_NOT_FOUND'],
      exists: [true, false],
      offline: 'INVALID_URL_ERR',
      toOthers: { query: 'a=1&mode=rest&b=2', file },
      home: { query: 'mode=rest&audio&sid=s1', file },
      download: { publicUrl: `${files}c.m4a` },
      url: `${files}b.m4a`,
      remove: [true, false],
    });
  });

  test('of a browser are recorded and played', async () => {
    const { answers, events } = await page.evaluate(async () => {
      const { inBrowser, events: told } = globalThis.sounds;
      const src = 'memo';
      const pause = () => new Promise((done) => setTimeout(done, 400));
      const found = [await inBrowser('play', {}), await inBrowser('exists', { src })];
      await inBrowser('startRecord', { src });
      found.push(await inBrowser('size', { src })); // waits for the microphone
      await pause();
      await inBrowser('stopRecord', { src });
      await pause();
      found.push(((await inBrowser('size', { src })) as number) > 100);
      await inBrowser('play', { src });
      await pause();
      await inBrowser('stop', { src });
      found.push(await inBrowser('remove', { src }), await inBrowser('exists', { src }));
      return { answers: found, events: told.map(([name, content]) => [name, (content as any).status]) };
    });
    expect(answers).toEqual([{ error: 'No media specified' }, false, 0, true, true, false]);
    const states = events.map(([, status]) => status);
    expect(states.slice(0, 2)).toEqual([1, 2]);
    expect(states).toContain(4);
  });
});
