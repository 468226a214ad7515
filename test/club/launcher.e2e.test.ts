import { expect, test } from 'vitest';
import { press, shown } from '../setup/fingers.ts';
import { describeOnPhone } from '../phone/launcher.ts';
import { logIn, useClubLauncher } from './launcher.ts';

const phone = await useClubLauncher();

describeOnPhone('the club on a phone', () => {
  test('starts inside the launcher, and goes on without a network and with it again', async () => {
    const page = await phone.open();
    const faults: string[] = [];
    page.on('pageerror', ({ message }) => void faults.push(message));
    const app = await phone.appIn(page);
    const logo = app.locator('img:visible').first();
    await expect
      .poll(() => logo.evaluate((image: HTMLImageElement) => image.naturalWidth))
      .toBeGreaterThan(0);

    await press(shown(app, 'Registrati'));
    await shown(app, 'Login').waitFor({ state: 'detached' });
    await page.evaluate(() => document.dispatchEvent(new Event('backbutton')));

    await logIn(app, phone.member);
    await shown(app, 'Bacheca').waitFor();

    await page.context().setOffline(true);
    await page.reload();
    const offline = await phone.appIn(page);
    await shown(offline, 'In connessione con CVR...').waitFor();

    await page.context().setOffline(false);
    await shown(offline, 'Bacheca').waitFor();
    expect(faults).toEqual([]);
  });
});
