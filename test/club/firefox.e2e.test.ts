import { expect, test } from 'vitest';
import { read, type EnginePage } from '../setup/engine-page.ts';
import { describeInFirefox, openFirefox } from '../setup/firefox.ts';
import { useClubHost } from './host.ts';
import { takeMainRoad } from './main-road.ts';

describeInFirefox('the club in Firefox', () => {
  const club = useClubHost();

  test('leads from the login to an event, into it and back after a reload', async () => {
    await takeMainRoad((await openFirefox()) as EnginePage, club);
  });

  test('shows where the keyboard is', async () => {
    const page = await openFirefox();
    await page.goto(club.address);
    await read(page as EnginePage, 'LOGIN');
    for (const _ of ['the screen', 'its first button']) await page.keyboard.press('Tab');
    const ring = await page.evaluate(() => getComputedStyle(document.activeElement!).outlineStyle);
    expect(ring).toBe('solid');
  });
});
