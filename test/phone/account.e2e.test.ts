import type { Browser, Page, Route } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { serveLauncher } from '../../scripts/serve-launcher.mjs';
import { launchChromium } from '../setup/chromium.ts';
import { describeOnPhone } from './launcher.ts';

/** A launcher without a first app of its own, and the console account service that it belongs to. */
const config = {
  launcherID: 'launcher-1',
  lumLogin: true,
  lumSignup: true,
  lumLogout: true,
  appFilter: true,
  primaryButton: '',
  theme: { accentColor: '#123456', activeColor: '#257831' },
  lumLoginCmd: '/console/login',
  lumSignupCmd: '/console/signup',
  lumRecoverCmd: '/console/recover',
};
const apps = [
  {
    name: 'Calendar',
    title: '<b>Calendar</b><img src=x onerror=alert(1)>',
    online: true,
    url: '/hello.html',
    removable: true,
  },
  { name: 'Local', title: 'Local', url: '/missing.zip' },
];

describeOnPhone('the launcher of a console account', () => {
  let browser: Browser;
  let page: Page;
  let server: Awaited<ReturnType<typeof serveLauncher>>;
  const asked: Record<string, string>[] = [];

  beforeAll(async () => {
    server = await serveLauncher(0, async (address) => {
      if (address === '/js/config.js') return `Object.assign(Shell.config, ${JSON.stringify(config)});`;
      if (address === '/hello.html') {
        return `<h1>Hello</h1><script>parent.postMessage({ viewmsg: 'appStarted', params: {} }, '*')</script>`;
      }
      return undefined;
    });
    browser = await launchChromium();
    const context = await browser.newContext({ viewport: { width: 390, height: 844 } });
    page = await context.newPage();
    await page.route('**/console/*', answer);
    await page.goto(server.origin);
  });
  afterAll(async () => {
    await browser.close();
    server.server.close();
  });

  /** Anna's password is "right". */
  async function answer(route: Route): Promise<void> {
    const body = route.request().postData() ?? '';
    const fields = Object.fromEntries(
      [...body.matchAll(/name="(\w+)"\r\n\r\n(.*?)\r\n/g)].map(([, name, value]) => [name!, value!]),
    );
    asked.push(fields);
    if (route.request().url().endsWith('/recover'))
      return route.fulfill({ status: 502, body: '<h1>Bad gateway</h1>' });
    if (fields['password'] === 'right' || fields['autk']) {
      return route.fulfill({ json: { apps, autk: 'token-1' } });
    }
    return route.fulfill({ status: 403, json: { error: 'Wrong password', field: 'login-password' } });
  }
  const tap = (id: string) => page.locator(`#${id}`).click();
  const shown = (id: string) => page.locator(`#${id}`).isVisible();

  test('lets its user in, and shows the apps of the account', async () => {
    await page.locator('#btn-login').waitFor();
    expect(await shown('btn-connect')).toBe(false);
    expect(await page.locator('#btn-login').evaluate((node) => getComputedStyle(node).backgroundColor)).toBe(
      'rgb(18, 52, 86)',
    );
    await tap('btn-login');
    await tap('btn-login');
    expect(await page.locator('#form-login-errors').textContent()).toBe('Inserisci il nome utente');
    await page.locator('#login-username').fill('anna');
    await page.locator('#login-password').fill('wrong');
    await tap('btn-login');
    await page.getByText('Wrong password').waitFor();
    await page.locator('#login-password').fill('right');
    await tap('btn-login');

    await page.getByText('Calendar').waitFor();
    expect(asked.at(-1)).toEqual({ username: 'anna', password: 'right', launcherid: 'launcher-1' });
    expect(await page.locator('#apps-list [onerror]').count()).toBe(0);
    await page.getByText('Errore: INVALID_URL_ERR').waitFor(); // the package of the other app
    await page.locator('#search-field').fill('cal');
    expect(await shown('apps-Local')).toBe(true);
    await page.locator('#search-field').fill('calen');
    expect(await shown('apps-Local')).toBe(false);
    // A token would be in reach of every app.
    expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('token-1');
  });

  test('starts an app by a tap, and comes back when it ends', async () => {
    await page.getByText('Calendar').click();
    const frame = page.locator('iframe#Calendar.effect-moveFromRight');
    await frame.waitFor();
    await frame.evaluate((node: HTMLIFrameElement) => {
      (node.contentWindow as any).eval(`parent.postMessage('appStopped', '*')`);
    });
    await frame.waitFor({ state: 'detached' });
    expect(await shown('apps-Calendar')).toBe(true);
  });

  test('logs out for good', async () => {
    await tap('icon-logout');
    await page.locator('#btn-login').waitFor();
    expect(await page.evaluate(() => localStorage.getItem('profile-data'))).toBeNull();
    await tap('btn-login');
    await tap('btn-recover-open');
    await page.locator('#recover-user').fill('anna');
    await tap('btn-recover');
    await page.getByText('Il servizio non ha risposto come dovrebbe').waitFor();
    await page.evaluate(() => document.dispatchEvent(new Event('backbutton')));
    expect(await shown('btn-signup')).toBe(true);
    await tap('btn-signup');
    await page.locator('#signup-username').fill('<i>eva</i>');
    await page.locator('#signup-email').fill('eva.b..c@x.it');
    await page.locator('#signup-password').fill('right');
    await tap('btn-signup');
    await page.getByText('Inserisci un indirizzo e-mail valido').waitFor();
    await page.locator('#signup-email').fill('eva.b@my-club.example.com');
    await tap('btn-signup');
    await page.getByText("l'account <i>eva</i>!").waitFor();
  });
});
