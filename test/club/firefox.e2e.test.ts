import { test } from 'vitest';
import { describeInFirefox, openFirefox } from '../setup/firefox.ts';
import { useClubHost } from './host.ts';
import { takeMainRoad } from './main-road.ts';

describeInFirefox('the club in Firefox', () => {
  const club = useClubHost();

  test('leads from the login to an event, into it and back after a reload', async () => {
    await takeMainRoad(await openFirefox(), club);
  });
});
