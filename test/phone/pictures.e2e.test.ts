import fs from 'node:fs';
import { expect, test } from 'vitest';
import { press, shown } from '../club/host.ts';
import { appIn, describeOnPhone, logIn, useLauncher } from './launcher.ts';

const phone = await useLauncher();

describeOnPhone('pictures of a phone', () => {
  test("a member's new photo reaches the club", async () => {
    const page = await phone.open();
    const app = await appIn(page);
    await logIn(app, phone.member);
    await press(shown(app, 'Profilo'));
    const photo = app.getByAltText('La tua foto');
    await press(photo);
    await press(shown(app, 'Scatta foto'));
    await page.getByRole('button', { name: 'Capture!' }).click();
    const picture = (): Promise<unknown[]> =>
      photo.evaluate(({ src, naturalWidth, naturalHeight }: HTMLImageElement) => [
        new URL(src).origin,
        naturalWidth,
        naturalHeight,
      ]);
    await expect.poll(picture).toEqual([new URL(phone.address).origin, 400, 300]);
    const ofStrangers = `${phone.folder}/apps/club/files/private/photos`;
    expect(fs.existsSync(ofStrangers), 'it counts as a photo of a stranger').toBe(false);
  });
});
