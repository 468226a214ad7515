import { expect, test } from 'vitest';
import { appIn, describeOnPhone, logIn, press, useLauncher } from './launcher.ts';

const phone = await useLauncher();

describeOnPhone('pictures of a phone', { timeout: 120_000 }, () => {
  test("a member's new photo reaches the club", async () => {
    const page = await phone.open();
    const app = await appIn(page);
    await logIn(app, phone.member);
    await press(app, 'Profilo');
    const photo = app.getByAltText('La tua foto');
    await press(app, photo);
    await press(app, 'Scatta foto');
    await page.getByRole('button', { name: 'Capture!' }).click();
    const shown = (): Promise<unknown[]> =>
      photo.evaluate(({ src, naturalWidth, naturalHeight }: HTMLImageElement) => [
        new URL(src).origin,
        naturalWidth,
        naturalHeight,
      ]);
    await expect.poll(shown).toEqual([new URL(phone.address).origin, 400, 300]);
  });
});
