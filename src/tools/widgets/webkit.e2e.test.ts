import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { press, read } from '../../../test/setup/engine-page.ts';
import { describeInWebKit, openWebKit } from '../../../test/setup/webkit.ts';

describeInWebKit("the widgets in the iPhones' engine", () => {
  test('what is typed into a question goes on from its text', async () => {
    const page = await openWebKit();
    await page.goto(`${pathToFileURL(path.resolve('dist/www/widgets.html')).href}?show=mdDialogs`);
    await press(page, 'prompt');
    await read(page, 'Your name');
    await page.keyboard.type('x');
    expect(await page.evaluate(() => (document.activeElement as HTMLInputElement).value, null)).toBe('Annax');
  });
});
