import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { describeInChromium } from '../setup/chromium.ts';
import { useApp } from './use-app.ts';

describeInChromium('files in a page with both sides', () => {
  const app = useApp('files', 'Desk');
  let page: Page;
  const posted: string[] = [];
  beforeAll(() => {
    ({ page } = app);
    page.on('request', (request) => request.method() === 'POST' && posted.push(request.url()));
  });

  const said = (text: string | RegExp): Promise<void> =>
    page.getByText(text, { exact: true }).first().waitFor();
  const press = (text: string): Promise<void> => page.getByText(text, { exact: true }).click();
  const choose = (name: string, text: string): Promise<void> =>
    page
      .locator('input[type=file]:not(.dz-hidden-input)')
      .setInputFiles({ name, mimeType: 'text/plain', buffer: Buffer.from(text) });
  const drop = (name: string, text: string, type = ''): Promise<void> =>
    page.evaluate(
      ([file, content, type]) => {
        const dataTransfer = new DataTransfer();
        dataTransfer.items.add(new File([content!], file!, { type: type! }));
        const event = new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true });
        document.querySelector('.dropzone')!.dispatchEvent(event);
      },
      [name, text, type],
    );

  test('a chosen one, a dropped one and a signature reach the session that runs there', async () => {
    await choose('a.txt', 'Ciao');
    await said('a.txt: 4 bytes');
    await drop('b.txt', 'Là');
    await said('b.txt: Là');
    await drop('photo.heic', '1234ftypheic', 'image/heic'); // which this browser can't draw
    await said('photo.heic: 1234ftypheic');
    await page.waitForTimeout(300);
    expect(await page.locator('.dz-error').count()).toBe(0);
    const pad = (await page.locator('canvas').boundingBox())!;
    await page.mouse.move(pad.x + 20, pad.y + 20);
    await page.mouse.down();
    await page.mouse.move(pad.x + 80, pad.y + 60);
    await page.mouse.up();
    await press('Sign');
    await said(/^signature\.jpeg: \d{3,} bytes$/);
    expect(posted).toEqual([]);
  });

  test('a rule sheet that came with the app is found', async () => {
    await press('Obey');
    await page.getByText('Obey').waitFor({ state: 'hidden' });
  });

  test('what is no upload, and what nobody waits for, does not stay', async () => {
    await drop('c.js', 'alert(1)');
    await said('Files of this type are not taken.');
    await drop('d.png', 'no picture');
    await said('The file is not what its name says.');
    await press('Hide');
    await choose('e.txt', 'Ciao');
    await drop('f.txt', 'Fine');
    await said('f.txt: Fine');
    await press('Count');
    await said('5 files');
  });
});
