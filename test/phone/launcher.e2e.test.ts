import { expect, test } from 'vitest';
import { press, shown } from '../club/host.ts';
import { appIn, describeOnPhone, logIn, useLauncher } from './launcher.ts';

const phone = await useLauncher();

describeOnPhone('the club on a phone', () => {
  test('starts inside the launcher, and goes on without a network and with it again', async () => {
    const page = await phone.open();
    const faults: string[] = [];
    page.on('pageerror', ({ message }) => void faults.push(message));
    const app = await appIn(page);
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
    const offline = await appIn(page);
    await shown(offline, 'In connessione con CVR...').waitFor();

    await page.context().setOffline(false);
    await shown(offline, 'Bacheca').waitFor();
    expect(faults).toEqual([]);
  });
});
