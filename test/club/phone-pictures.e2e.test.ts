import fs from 'node:fs';
import type { Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { enter, press, shown } from '../setup/fingers.ts';
import { describeOnPhone } from '../phone/launcher.ts';
import { logIn, useClubLauncher } from './launcher.ts';

const phone = await useClubLauncher();

describeOnPhone('pictures of a phone', () => {
  test("a member's new photo reaches the club", async () => {
    const page = await phone.open();
    const app = await phone.appIn(page);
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

  test('an update that comes while a photo is on its way leaves both the photo and what is typed alone', async () => {
    const page = await phone.open();
    const app = await phone.appIn(page);
    await logIn(app, phone.staff);
    await press(shown(app, 'Profilo'));
    const name = app.getByLabel('Nickname').locator('visible=true');
    await enter(name, 'Nib');

    const photo = app.getByAltText('La tua foto');
    await press(photo);
    await press(shown(app, 'Scatta foto'));
    const upload = new Promise<Route>((done) => void page.context().route(/CMD=photo/, done));
    await page.getByRole('button', { name: 'Capture!' }).click();
    const picture = await upload;

    await phone.publish('newer');
    const isKept = page.waitForEvent('console', (message) => message.text().includes('next time'));
    await page.evaluate(`cordova.fireDocumentEvent('resume')`); // somebody has looked at another app for a moment
    await isKept;
    await picture.continue();
    const width = () => photo.evaluate((image: HTMLImageElement) => image.naturalWidth);
    await expect.poll(width).toBe(400);
    expect(await name.inputValue()).toBe('Nib');
    await phone.isRunning(page, undefined);
  });
});
