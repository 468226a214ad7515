import { bridges, launcher, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import { readCookies, storeCookie, type Cookie } from './store.ts';

/** The apps' cookies on a phone. They share the launcher's storage, each app with its name in front. */

const launcherKeys = new Set(
  `root root-lv app-list app-params profile-data connect-server connect-username connect-devicename`.split(
    ' ',
  ),
);

/** The app to which an entry belongs. "Club-2-mail" is a cookie of "Club-2" if there is such an app, else of "Club". */
export function ownerOf(key: string): string | undefined {
  if (launcherKeys.has(key)) return undefined;
  const fitting = launcher.appNames().filter((name) => key.startsWith(`${name}-`));
  return fitting.sort((one, other) => other.length - one.length)[0];
}

const commands = {
  setCookie(cookie: Cookie, { app }) {
    if (ownerOf(`${app.name}-${cookie.name}`) !== app.name)
      throw new Error('This name belongs to another app');
    storeCookie(`${app.name}-`, cookie);
  },

  /** With a mode, the client runs the operation of that name with the cookies, and gets to know what it runs on. */
  getCookies({ mode }: { mode?: string }, { app }) {
    const cookies = readCookies(`${app.name}-`, (key) => ownerOf(key) === app.name);
    if (!mode) return Promise.resolve(cookies);
    const { uuid, platform } = phone.device.read();
    const webview = platform === 'iOS' ? { webview: launcher.UIWebView ? 'UI' : 'WK' } : {};
    const { launcherID, launcherName } = launcher.config;
    const cnt = { ...cookies, $device: { uuid, ...webview }, $info: { launcherID, launcherName } };
    app.sendMessage({ client: true, id: mode, cnt, destination: 'app' });
    return undefined;
  },
} satisfies Commands<'lscookies'>;
bridges['Lscookies'] = { commands };
