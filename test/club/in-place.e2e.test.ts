import { expect, test } from 'vitest';
import { shown } from '../setup/fingers.ts';
import { describeOnPhone } from '../phone/launcher.ts';
import { logIn, useClubLauncher } from './launcher.ts';

const phone = await useClubLauncher();
phone.served.set('more settings', 'Shell.config.UIWebView = Shell.config.rootApp.inplace = true;');

describeOnPhone("the club in the launcher's own page", () => {
  test('starts, logs in, and starts again when it is stopped', async () => {
    const page = await phone.open();
    const faults: string[] = [];
    page.on('pageerror', ({ message }) => void faults.push(message));
    await page.locator('#app-ui.effect-fadeIn').waitFor();
    await logIn(page.mainFrame(), phone.member);
    await shown(page.mainFrame(), 'Bacheca').waitFor();
    await page.evaluate(`AppMan.stopApp('CorvalleApp')`);
    await page.waitForEvent('load');
    await shown(page.mainFrame(), 'Bacheca').waitFor();
    expect(faults).toEqual([]);
  });
});
