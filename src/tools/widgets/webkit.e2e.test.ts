/*
 * Checks in WebKit how the built widgets page handles focus, typing and pictures. Each test opens
 * a page of its own, loads one example by name and acts on it as a user would. States that take
 * time to settle are polled, since focus, scrolling and loading needn't be done when the call that
 * starts them returns.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, onTestFinished, test, vi } from 'vitest';
import { press, read } from '../../../test/setup/engine-page.ts';
import { describeInWebKit, openWebKit } from '../../../test/setup/webkit.ts';

/**
 * Reads from dist, so the page has to be built before these tests run.
 */
const address = (example: string): string =>
  `${pathToFileURL(path.resolve('dist/www/widgets.html')).href}?show=${example}`;

describeInWebKit("the widgets in the iPhones' engine", () => {
  test('what is typed into a question goes on from its text', async () => {
    const page = await openWebKit();
    await page.goto(address('mdDialogs'));
    await press(page, 'prompt');
    await read(page, 'Your name');
    await page.keyboard.type('x');
    // The field starts with Anna. A caret at its beginning would give xAnna, and a selected text
    // would leave only x.
    expect(await page.evaluate(() => (document.activeElement as HTMLInputElement).value, null)).toBe('Annax');
  });

  test('whoever presses a button and goes on with the tab key sees where it is', async () => {
    const page = await openWebKit();
    await page.goto(address('popups'));
    await press(page, 'confirm');
    const focused = () =>
      page.evaluate(() => {
        const node = document.activeElement!;
        return [node.textContent, node.matches(':focus-visible')];
      }, null);
    // The focus has to arrive at Ok first, or the tab key would start from somewhere else.
    await vi.waitFor(async () => expect(await focused()).toContain('Ok'));
    await page.keyboard.type('\uE004'); // the driver's name of the key
    // Tab moves on to the next button, and :focus-visible must match there although the popup was
    // opened by a press.
    expect(await focused()).toEqual(['Annulla', true]);
  });

  test('whatever leads to a field shows its label, too', async () => {
    const page = await openWebKit();
    await page.goto(address('forms'));
    await read(page, 'Notes');
    await page.evaluate(() => {
      const field = document.querySelector<HTMLElement>('.item-label-stacked .text-input')!;
      const content = field.closest('scroll-content')!;
      // Scrolled to the end first, so that focusing the field has to bring it back into view from
      // below.
      content.scrollTop = content.scrollHeight;
      field.focus();
    }, null);
    const labelShows = () =>
      page.evaluate(() => {
        // Relies on the label having the field's id followed by -label.
        const label = document.getElementById(`${document.activeElement!.id}-label`)!;
        const [top, edge] = [label, label.closest('scroll-content')!].map(
          (node) => node.getBoundingClientRect().top,
        );
        // A label whose top is above that of its scroll area is at least partly cut off.
        return top! >= edge!;
      }, null);
    await vi.waitFor(async () => expect(await labelShows()).toBe(true));
  });

  test('a picture that did not load comes once the phone is online again', async () => {
    const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'pictures-'));
    onTestFinished(() => fs.rmSync(folder, { recursive: true }));
    const file = path.join(folder, 'late.svg');
    const page = await openWebKit();
    await page.goto(address('simple'));
    await read(page, 'A text');
    // With an address it starts a new load; without one it only reads the state, so polling
    // doesn't load the picture again.
    const isMissing = (src?: string) =>
      page.evaluate((given) => {
        const image = document.querySelector<HTMLImageElement>('[alt="An image that does not load"]')!;
        if (given) image.src = given;
        // Looks for the name of the new file, because the example's own missing.png may already
        // have been marked.
        return image.dataset['missing']?.includes('late.svg') === true;
      }, src);
    await isMissing(pathToFileURL(file).href);
    // The failure must be noted before the file is written; otherwise the first attempt could
    // succeed and the online event would prove nothing.
    await vi.waitFor(async () => expect(await isMissing()).toBe(true));
    fs.writeFileSync(file, '<svg xmlns="http://www.w3.org/2000/svg"/>');
    await page.evaluate(() => window.dispatchEvent(new Event('online')), null);
    await vi.waitFor(async () => expect(await isMissing()).toBe(false));
  });
});
