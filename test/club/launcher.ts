import type { Frame } from 'playwright-core';
import { useLauncher, type Launcher } from '../phone/launcher.ts';
import { enter, press, shown } from '../setup/fingers.ts';
import { useClubHost, type ClubHost, type Login } from './host.ts';

/** Starts the club and a launcher that belongs to it. */
export const useClubLauncher = (): Promise<ClubHost & Launcher> =>
  useLauncher({ name: 'CorvalleApp', built: 'dist', launcher: 'phone/www' }, (_, settings) =>
    useClubHost(settings),
  );

export async function logIn(frame: Frame, { email, password }: Login): Promise<void> {
  await press(shown(frame, 'Login'));
  await shown(frame, 'Accedi').waitFor();
  await enter(frame.getByLabel('E-mail').locator('visible=true'), email);
  await enter(frame.getByLabel('Password', { exact: true }).locator('visible=true'), password);
  await press(shown(frame, 'Accedi'));
  await press(shown(frame, 'ACCETTO'));
  await frame.locator('ion-tabs').waitFor();
}
