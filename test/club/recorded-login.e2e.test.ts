import { expect, test } from 'vitest';
import { acceptNotice, enterLogin, logIn, useClubHost } from '../club/host.ts';
import { enter, press, select, shown } from '../setup/fingers.ts';
import { describeInChromium } from '../setup/chromium.ts';
import { openRecorder, replay, save } from '../design/host.ts';

describeInChromium('what the recorder has kept of a logged-in member', () => {
  const club = useClubHost({ DESIGN: 'true' });

  test('a login, a booking and a logout pass again, whoever is logged in there', async () => {
    const before = await club.visit();
    await enterLogin(before, club.member);
    await acceptNotice(before); // it comes once
    await before.getByText('ACCETTO').waitFor({ state: 'detached' });
    const design = await club.visit({ viewport: { width: 1000, height: 800 }, locale: 'it-IT' });
    await design.goto(new URL('client/design.html', club.address).href);
    const { page, app } = await openRecorder(design, 'Record a test');
    await page.getByText('Start recording').click();
    const frame = page.frames()[1]!;
    await enterLogin(frame, club.member);
    await press(app.locator('.bar-button-menutoggle:visible'));
    for (const text of ['Merchandising', 'Disponibili', 'Felpa']) await press(shown(app, text));
    await select(frame, 'Taglia', 'XL');
    await enter(app.getByLabel('Quantità'), '2');
    await press(shown(app, 'Prenota'));
    await app.getByText('Operazione eseguita, grazie!').waitFor();
    await press(shown(app, 'OK'));
    await app.getByText('Prenota', { exact: true }).waitFor({ state: 'detached' }); // its screen closes by itself
    await press(app.locator('.back-button:visible').last());
    await press(shown(app, 'Profilo'));
    await press(shown(app, 'LOGOUT'));
    await press(app.locator('ion-alert button').last());
    await shown(app, 'Login').waitFor();
    await save(page);

    expect(await replay(design)).toBe('Test executed. 0 errors detected.');
    await logIn(await club.visit(design.context()), club.staff);
    expect(await replay(design)).toBe('Test executed. 0 errors detected.');
    await (await club.visit(design.context())).locator('ion-tabs').waitFor(); // the login is still there
  });
});
