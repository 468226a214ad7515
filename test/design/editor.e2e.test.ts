import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { describeInChromium } from '../setup/chromium.ts';
import { hasStarted, useTriedApp } from './host.ts';

describeInChromium('the view editor in the design stand-in', () => {
  const tried = useTriedApp({ DESIGN: 'true' });

  /** The messages of the editor, the newest first. */
  const messages = async (page: Page): Promise<any[]> =>
    (await page.locator('#messages li').allInnerTexts()).map((text) => JSON.parse(text));
  const pageIdOf = (node: Locator): Promise<string> => node.evaluate((one) => one.closest('[id]')!.id);

  test('selects, drags and takes tools, and leaves the app as it was', async () => {
    const page = await tried.open('client/design.html');
    await hasStarted(page);
    const app = page.frameLocator('#app');
    const write = app.getByText('Write to us');
    const id = await pageIdOf(write);
    await page.getByRole('button', { name: 'Edit' }).click();
    await expect.poll(() => pageIdOf(write)).toBe(`dmo_${id}`);

    const hide = app.getByRole('button', { name: 'Hide' });
    await hide.click(); // selects it only: a press would do more
    await app.locator('.hilightClass', { hasText: 'Hide' }).waitFor();
    await page.locator('#tool').dragTo(app.locator(`#dmo_${id}`));
    await expect
      .poll(() => messages(page))
      .toContainEqual(expect.objectContaining({ c: 'ontooldrop', toolid: 'button', dropid: id }));
    const logo = app.getByAltText('Logo');
    const picture = await pageIdOf(logo);
    await logo.hover();
    await logo.dragTo(app.locator(`#dmo_${id}`), { targetPosition: { x: 3, y: 8 } });
    const moved = { c: 'ondrop', dragid: picture.replace('dmo_', ''), dropid: id, op: -2 };
    await expect.poll(() => messages(page)).toContainEqual(expect.objectContaining(moved));

    await page.getByRole('button', { name: 'Plan' }).click();
    await hide.click();
    await expect.poll(() => messages(page)).toContainEqual(expect.objectContaining({ c: 'selectScreen' }));

    await page.getByRole('button', { name: 'Run' }).click();
    await expect.poll(() => pageIdOf(write)).toBe(id);
    await write.click();
    await app.getByPlaceholder('Your feedback').waitFor();
    expect((await messages(page))[0]).toMatchObject({ c: 'mouseDown' });
  });
});
