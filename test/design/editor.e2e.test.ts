import type { FrameLocator, Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { shown, useClubHost } from '../club/host.ts';
import { describeInChromium } from '../setup/chromium.ts';

describeInChromium('the view editor in the design stand-in', () => {
  const club = useClubHost({ DESIGN: 'true' });

  /** The messages of the editor, the newest first. */
  const messages = async (page: Page): Promise<any[]> =>
    (await page.locator('#messages li').allInnerTexts()).map((text) => JSON.parse(text));
  const open = async (): Promise<{ page: Page; app: FrameLocator; login: Locator }> => {
    const page = await club.visit({ viewport: { width: 1100, height: 900 } });
    await page.goto(new URL('client/design.html', club.address).href);
    const app = page.frameLocator('#app');
    const login = shown(app, 'Login');
    await login.waitFor();
    return { page, app, login };
  };
  const pageIdOf = (node: Locator): Promise<string> => node.evaluate((one) => one.closest('[id]')!.id);

  test('selects, drags and takes tools, and leaves the app as it was', async () => {
    const { page, app, login } = await open();
    const id = await pageIdOf(login);
    await page.getByRole('button', { name: 'Edit' }).click();
    await expect.poll(() => pageIdOf(login)).toBe(`dmo_${id}`);

    const register = app.getByRole('button', { name: 'Registrati' });
    await register.click(); // selects it only: its screen would cover the rest
    await app.locator('.hilightClass', { hasText: 'Registrati' }).waitFor();
    await page.locator('#tool').dragTo(app.locator(`#dmo_${id}`));
    await expect
      .poll(() => messages(page))
      .toContainEqual(expect.objectContaining({ c: 'ontooldrop', toolid: 'button', dropid: id }));
    const title = app.locator('#app-ui img:visible').first();
    const picture = await pageIdOf(title);
    await title.hover();
    await title.dragTo(app.locator(`#dmo_${id}`), { targetPosition: { x: 3, y: 8 } });
    const moved = { c: 'ondrop', dragid: picture.replace('dmo_', ''), dropid: id, op: -2 };
    await expect.poll(() => messages(page)).toContainEqual(expect.objectContaining(moved));

    await page.getByRole('button', { name: 'Plan' }).click();
    await register.click();
    await expect.poll(() => messages(page)).toContainEqual(expect.objectContaining({ c: 'selectScreen' }));

    await page.getByRole('button', { name: 'Run' }).click();
    await expect.poll(() => pageIdOf(login)).toBe(id);
    await login.click();
    await app.getByText('Accedi').waitFor();
    expect((await messages(page))[0]).toMatchObject({ c: 'mouseDown' });
  });
});
