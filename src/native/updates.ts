import { failureText } from '../shared/failure-text.ts';
import { escapedAddress } from '../web/http/address.ts';
import { phone } from '../web/phone/host.ts';
import { AppMan } from './apps/manager.ts';
import { isIOS, state } from './state.ts';

/** The documents that tell the launcher of new apps, new versions and parameters. Nobody waits for them. */

/** Anything but a good answer changes nothing: an error page may be JSON, too. */
async function fetchDocument(url: string): Promise<unknown> {
  const unkept = `${escapedAddress(url)}${url.includes('?') ? '&' : '?'}${Math.random()}`;
  if (isIOS() && !state.UIWebView) {
    const { status, data } = await phone.http.get(unkept);
    if (status < 200 || status > 299) throw new Error(`status ${status}`);
    return JSON.parse(data);
  }
  const response = await fetch(unkept);
  if (!response.ok) throw new Error(`status ${response.status}`);
  return response.json();
}

async function take(url: string | undefined, what: string, use: (found: object) => void): Promise<void> {
  if (!url) return;
  console.log(`Updating ${what}...`);
  try {
    const found = await fetchDocument(url);
    if (typeof found !== 'object' || found === null) throw new Error('no record');
    use(found);
  } catch (error) {
    console.warn(`No update of ${what}:`, failureText(error));
  }
}

export const updateLauncher = (): Promise<void> =>
  take(state.config.launcherUpdateURL, 'launcher', (found) => AppMan.changeApps([found].flat()));

export const updateParams = (): Promise<void> =>
  take(state.config.launcherParamsURL, 'launcher params', (found) => {
    if (Array.isArray(found)) throw new Error('a list');
    AppMan.updateParams(found as Record<string, unknown>);
  });

/** Apps that know of an update document of their own. */
export function updateApps(): void {
  for (const { name, record } of AppMan.apps.values()) {
    void take(record.updateURL, `app ${name}`, (found) => AppMan.changeApps([found].flat()));
  }
}

export function updateAll(): void {
  void updateLauncher();
  void updateParams();
  updateApps();
}
