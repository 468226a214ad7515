/*
 * Runs the drop zone in a real Chromium page against a fake server. Both tests share one page, so
 * `open` closes the last view and empties `uploads` before it makes a new zone. Upload requests
 * never reach a network: a route notes them in `uploads` and answers them. Commands go in through
 * `screenServer`, and `told` turns the events that come back into short lists that can be
 * compared.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../../test/setup/chromium.ts';
import type {} from '../../../../test/setup/client-page.ts';
import { openWrapperPage } from '../../../../test/setup/wrapper-page.ts';

const all = [
  'onDrop',
  'onAddFile',
  'onRemoveFile',
  'onSuccess',
  'onError',
  'onMaxFilesExceeded',
  'onQueueComplete',
];

describeInChromium('the drop zone', () => {
  let browser: Browser;
  let page: Page;
  let uploads: string[];

  beforeAll(async () => {
    browser = await launchChromium();
    page = await openWrapperPage(browser, ['DropZone']);
    // One name, `bad.txt`, is refused with a text body, so both outcomes can occur in one drop.
    // Any other request gets a list in the order of its files, the form that `storedAt` reads.
    await page.route(/mode=rest/, async (route) => {
      const names = [...(route.request().postData() ?? '').matchAll(/filename="(.+?)"/g)].map(
        ([, name]) => name,
      );
      uploads.push(`${new URL(route.request().url()).searchParams.get('msgType')} ${names.join()}`);
      if (names.includes('bad.txt'))
        return route.fulfill({ status: 403, body: 'Nobody waits for these files.' });
      return route.fulfill({ json: names.map((name) => ({ path: `uploaded/${name}` })) });
    });
  });
  afterAll(() => browser?.close());

  const open = (more: object): Promise<void> => {
    // The route pushes into this list, so it has to exist before a zone can upload anything.
    uploads = [];
    return page.evaluate((own) => {
      Client.mainFrame?.views.at(-1)?.close();
      new FakeServer().open({ id: 'it', c: 'DropZone', d: true, ...own });
    }, more);
  };
  const drop = (...names: string[]): Promise<void> =>
    page.evaluate((list) => {
      const dataTransfer = new DataTransfer();
      for (const name of list) dataTransfer.items.add(new File([name], name, { type: 'text/plain' }));
      nodeOf('it').dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
    }, names);
  const ask = (id: string, ...params: unknown[]): Promise<void> =>
    page.evaluate((command) => screenServer.send(command), { obj: 'it', id, cnt: { params } });
  const update = (cnt: object): Promise<void> =>
    page.evaluate((set) => screenServer.send({ obj: 'it', id: 'updateElement', cnt: set }), cnt);
  /** Event, id of the file, and what else counts. */
  const told = (until = ''): Promise<unknown[][]> =>
    page.evaluate(async (last) => {
      // Without `until` this holds at once and the events so far are read.
      await untilTrue(() => !last || screenServer.received.flat().some(({ id }) => id === last));
      return screenServer.events().map(({ id, content }) => {
        const { file, fileInfo, id: own, path, errorMessage, res } = content as Record<string, any>;
        // Parts that an event lacks drop out: `onDrop` becomes ['onDrop'], a success ['onSuccess',
        // 1, 'uploaded/a.txt'], an answer to a question ['cb', [2, 3]].
        return [id, (file ?? fileInfo)?.id ?? own ?? res, path ?? errorMessage].filter(
          (part) => part !== undefined,
        );
      });
    }, until);

  test('dropped files are uploaded; a refused one says why and stays', async () => {
    await open({ events: [...all] });
    await drop('a.txt', 'bad.txt');
    const reason = 'Nobody waits for these files.';
    const events = await told('onQueueComplete');
    // Only the start has a fixed order. The two uploads run on their own, so their results are
    // looked for anywhere in the list.
    expect(events.slice(0, 3)).toEqual([['onDrop'], ['onAddFile', 1], ['onAddFile', 2]]);
    expect(events).toContainEqual(['onSuccess', 1, 'uploaded/a.txt']);
    expect(events).toContainEqual(['onError', 2, reason]);
    expect(uploads.toSorted((a, b) => a.localeCompare(b))).toEqual(['dropzone a.txt', 'dropzone bad.txt']);
    expect(await page.evaluate(() => nodeOf('it').innerText)).toContain(reason);
    await ask('removeFile', 1);
    // No file has the id 9; asking for its removal must do nothing.
    await ask('removeFile', 9);
    await drop('c.txt');
    await told('onSuccess');
    await ask('getFiles', 'x');
    // Ids are not given twice: a.txt was 1 and is gone, the refused file keeps 2, and c.txt gets
    // 3.
    expect(await told()).toContainEqual(['cb', [2, 3]]);
  });

  test('files wait when they are to, and the chooser follows later settings', async () => {
    await open({ events: [...all], maxFiles: 5 });
    // These come after the library has made its chooser, so they count only if they are passed on
    // at the click.
    await update({
      autoProcessQueue: false,
      maxFiles: 1,
      acceptedFiles: '.txt',
      defaultMessage: 'Here',
      uploadMultiple: true,
    });
    // The wait starts together with the click, or the event could be missed.
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), page.getByText('Here').click()]);
    // One file at most leaves nothing to choose several of, though `uploadMultiple` is on.
    expect(chooser.isMultiple()).toBe(false);
    await chooser.setFiles({ name: 'a.txt', mimeType: 'text/plain', buffer: Buffer.from('a') });
    await told('onAddFile');
    await drop('b.txt', 'c.pdf');
    expect((await told('onError')).map(([id]) => id)).toContain('onMaxFilesExceeded');
    await ask('getQueuedFiles', 'x');
    expect(await told()).toContainEqual(['cb', [1]]);
    expect(uploads).toEqual([]);
    await ask('processQueue');
    expect(await told('onSuccess')).toContainEqual(['onSuccess', 1, 'uploaded/a.txt']);
    await ask('showFile', 'old.png', 100, 'data:image/png;base64,', { type: 'image/png' });
    // The refused b.txt and c.pdf took the ids 2 and 3, so the shown file is the fourth.
    expect(await told()).toContainEqual(['onAddFile', 4]);
    await update({ className: 'mine' });
    expect(await page.getByText('Here').isVisible()).toBe(false); // there are files
    await update({ clickable: false });
    let opened = false;
    page.once('filechooser', () => (opened = true));
    await page.mouse.click(5, 5);
    await page.evaluate(() => Client.mainFrame.views[0]!.close());
    // Closing must also take away the library's hidden input, which lies outside the zone's own
    // node.
    expect(await page.evaluate(() => document.querySelectorAll('.dz-hidden-input, #app-ui *').length)).toBe(
      0,
    );
    // The files that go with the zone are not told as removed.
    expect([opened, await told()]).toEqual([false, []]);
  });
});
