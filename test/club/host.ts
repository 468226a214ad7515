import type { Frame, Page } from 'playwright-core';
import { beforeAll } from 'vitest';
import { enter, press } from '../setup/fingers.ts';
import { useHost, type RunningHost } from '../setup/host.ts';

export interface Login {
  email: string;
  password: string;
}

export interface ClubHost extends RunningHost {
  staff: Login;
  member: Login;
}

/** Starts the built host for the test file, with the small club. */
export function useClubHost(settings: Record<string, string> = {}): ClubHost {
  const club = useHost('dist', settings) as ClubHost;
  beforeAll(() => {
    const logins = [...club.log.matchAll(/^ {2}(\S+@\S+) {2}(\S+)$/gm)].map(([, email, password]) => ({
      email: email!,
      password: password!,
    }));
    [club.staff, club.member] = logins as [Login, Login];
  });
  return club;
}

export const acceptNotice = (page: Page): Promise<void> => press(page.getByText('ACCETTO'));

/** Logs in from the intro screen, accepts the notice on personal data when it comes, and waits for Home. */
export async function logIn(page: Page, login: Login): Promise<void> {
  await page.addLocatorHandler(page.getByText('ACCETTO'), () => acceptNotice(page));
  await enterLogin(page, login);
}
export async function enterLogin(page: Page | Frame, { email, password }: Login): Promise<void> {
  await press(page.getByText('Login', { exact: true }));
  await page.getByText('Accedi').waitFor();
  await enter(page.getByLabel('E-mail'), email);
  await enter(page.getByLabel('Password', { exact: true }), password);
  await press(page.getByText('Accedi'));
  await page.locator('ion-tabs').waitFor();
  await page.getByText('Accedi').waitFor({ state: 'detached' });
}
