import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startEchoServer } from '../../../test/files/echo-server.ts';
import { describeInChromium, launchChromium, scriptOf } from '../../../test/setup/chromium.ts';

declare global {
  var camera: typeof import('../../../test/phone/camera-page.ts').camera;
}

describeInChromium("a phone's pictures", () => {
  let browser: Browser;
  let page: Page;
  let server: Awaited<ReturnType<typeof startEchoServer>>;

  beforeAll(async () => {
    const script = await scriptOf('test/phone/camera-page.ts');
    server = await startEchoServer({ '/': '<script src="/page.js"></script>', '/page.js': script });
    browser = await launchChromium();
    page = await browser.newPage();
    await page.goto(server.origin);
  });
  afterAll(async () => {
    await browser.close();
    await server.stop();
  });

  test('lie among the files of an app that runs on the phone, each under a name of its own', async () => {
    const { events, texts } = await page.evaluate(async () => {
      const { club, told, readPicture } = globalThis.camera;
      const found: [id: string, content: any][] = [];
      for (const fileName of [undefined, undefined, 'me.jpg', '../../Other/x.jpg']) {
        club.tell('camera', 'getPicture', { options: { id: fileName, fileName } });
        found.push(...(await told(club, 1)));
      }
      const files = found.slice(0, 3).map(([, { file }]) => file[0].path as string);
      return { events: found, texts: await Promise.all(files.map(readPicture)) };
    });
    const own = expect.stringMatching(/^uploaded\/photo-\w{8}\.jpg$/);
    const [first, second, named, outside] = events;
    expect(first).toMatchObject(['onPreUpload', { id: '', file: [{ path: own }] }]);
    expect(second![1].file[0].path).not.toBe(first![1].file[0].path);
    const publicUrl = `filesystem:${server.origin}/persistent/fs/Club/uploaded/me.jpg`;
    expect(named).toEqual(['onPreUpload', { id: 'me.jpg', file: [{ path: 'uploaded/me.jpg', publicUrl }] }]);
    expect(outside).toMatchObject(['getPictureCB', { error: 'SECURITY_ERR' }]);
    expect(texts).toEqual(['picture', 'picture', 'picture']);
  });

  test('go on to a server of the app that hears how that ended, and never learns its session', async () => {
    const [offline, online, lost, home] = await page.evaluate(async () => {
      const { club, online: other, told } = globalThis.camera;
      const upload = { url: `${location.origin}/echo`, cmd: 'CMD=photo&fn=a.jpg' };
      const options = { id: 'p1', fileName: 'a.jpg', upload };
      club.tell('camera', 'getPicture', { options });
      const found = [await told(club, 2)];
      other.tell('camera', 'getScreenshot', { options });
      found.push(await told(other, 1));
      club.tell('camera', 'getPicture', { options: { ...options, upload: { cmd: 'x' } } });
      found.push(await told(club, 2));
      other.tell('camera', 'getPicture', {});
      found.push(await told(other, 1));
      return found;
    });
    const file = { field: 'file', name: 'a.jpg', type: 'image/jpeg' };
    for (const [id, transfer] of [offline![1]!, online![0]!]) {
      expect([id, transfer.id, transfer.fileName, transfer.byteSent]).toEqual([
        'onTransfer',
        'p1',
        'a.jpg',
        7,
      ]);
      expect(JSON.parse(transfer.responseText)).toMatchObject({
        query: 'mode=rest&CMD=photo&fn=a.jpg',
        file,
      });
    }
    expect(lost![1]).toEqual(['onTransfer', { id: 'p1', fileName: 'a.jpg', error: 'INVALID_URL_ERR' }]);
    const [[id, { result }]] = home as [[string, { result: { response: string } }]];
    expect(id).toBe('getPictureCB');
    expect(JSON.parse(result.response)).toMatchObject({
      query: 'mode=rest&msgType=device-camera&sid=s1',
      file: { name: 'photo.jpg' },
    });
  });

  test('are taken as the app wants them', async () => {
    const { calls, cancelled, address } = await page.evaluate(async () => {
      const { club, preview, told, calls: noted } = globalThis.camera;
      noted.length = 0;
      for (const options of [
        undefined,
        { sourceType: 'photolibrary', cameraDirection: 'front', targetWidth: 400, allowEdit: true },
        { sourceType: 'Camera', correctOrientation: false, quality: 60 },
      ]) {
        club.tell('camera', 'getPicture', { options });
        await told(club, 1);
      }
      for (const quality of [undefined, 150, -5]) {
        club.tell('camera', 'getScreenshot', { options: { quality, format: quality && 'png' } });
        await told(club, 1);
      }
      preview.tell('camera', 'getPicture', { options: { quality: 90 } });
      const [[, { file }]] = (await told(preview, 1)) as [[string, any]];
      const answer = await club.ask('camera', 'getPicture', { options: { fails: true } });
      return { calls: noted.slice(0, 7), cancelled: answer, address: file[0].publicUrl };
    });
    expect(calls).toEqual([
      ['picture', { correctOrientation: true }],
      [
        'picture',
        {
          ...{ sourceType: 'photolibrary', cameraDirection: 'front', correctOrientation: true },
          ...{ targetWidth: 400, targetHeight: 400, allowEdit: true },
        },
      ],
      ['picture', { correctOrientation: false, quality: 60 }],
      ['screenshot', 'jpg', 75],
      ['screenshot', 'png', 100],
      ['screenshot', 'png', 1],
      ['picture', { correctOrientation: true, quality: 20 }],
    ]);
    expect(cancelled).toEqual({ error: 'No Image Selected' });
    expect(address).toBe(`data:image/jpeg;base64,${btoa('picture')}`);
  });

  test("are saved among the owner's photos, wherever they lie", async () => {
    const { answers, calls } = await page.evaluate(async () => {
      const { club, calls: noted } = globalThis.camera;
      noted.length = 0;
      const found = [];
      for (const path of ['file:///a.jpg', `${location.origin}/large`, `${location.origin}/missing`]) {
        found.push(await club.ask('camera', 'saveImageToGallery', { path }));
      }
      return { answers: found, calls: noted };
    });
    expect(answers).toEqual([{ result: true }, { result: true }, { error: 'FILE_NOT_FOUND_ERR' }]);
    expect(calls).toEqual([
      ['save', 'file:///a.jpg'],
      ['save', true, 300_000],
    ]);
  });
});
