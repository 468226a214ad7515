import { bridges, launcher } from '../shared/bridge/phone.ts';
import { phone } from '../web/phone/host.ts';
import { localServer } from '../web/phone/local-server.ts';
import { AppMan } from './apps/manager.ts';
import { recallFailure, rootIdentity } from './apps/update.ts';
import { rc } from './page/classes.ts';
import { translate } from './page/texts.ts';
import { loadBridges } from './plugins/manager.ts';
import { isIOS, state } from './state.ts';
import { updateAll } from './updates.ts';

/** From the page's load until the first app starts, or the launcher shows itself. */

const rootDelay = 100;
const serverDelay = 100;

export async function init(): Promise<void> {
  const isReady = phone.isPresent() && new Promise((done) => document.addEventListener('deviceready', done));
  AppMan.init({ update: updateAll, back: () => phone.exit?.() });
  translate();
  state.isOffline = false;
  state.UIWebView = state.config.UIWebView;
  Object.assign(launcher, bridgeServices);
  if (isReady) {
    await isReady;
    await loadBridges(Object.keys(state.config.plugins));
  }
  await findLocalServer();
  begin();
}

/** What bridges may ask of the launcher. */
const bridgeServices: typeof launcher = {
  get config() {
    return state.config;
  },
  get profileData() {
    return state.profileData;
  },
  get UIWebView() {
    return state.UIWebView;
  },
  set UIWebView(isOld) {
    state.UIWebView = isOld;
  },
  appNames: () => [...AppMan.apps.keys()],
  setOffline(isOffline) {
    state.isOffline = isOffline;
  },
  onDeviceChange: (properties, client) => AppMan.onDeviceChange(properties, client),
  sendMessage: AppMan.sendMessage,
  disableBackButton: AppMan.disableBackButton,
};

/** An iPhone's newer web view may reach files only through a web server on the phone. It takes a while to start. */
async function findLocalServer(): Promise<void> {
  const { localServer: server } = phone;
  if (!server || !isIOS() || state.UIWebView) return;
  for (;;) {
    const [port, token] = await Promise.all([server.port(), server.token()]);
    if (port && token) {
      console.log('Local web server port =', port);
      Object.assign(localServer, { port, token });
      return;
    }
    console.log('WKWebView port not acquired, delaying start');
    await new Promise((done) => setTimeout(done, serverDelay));
  }
}

function begin(): void {
  recallFailure();
  AppMan.loadApps();
  const { rootApp } = state.config;
  if (rootApp) {
    const name = chooseRoot(rootApp);
    setTimeout(() => AppMan.startApp(name), rootDelay);
  } else {
    rc('wrapper', 'hidden');
    void bridges['SplashScreen']?.commands['hide']?.({}, undefined as never);
  }
  updateAll();
}

/** The first app: the one that an update has brought, or the one that came with the launcher. */
function chooseRoot(rootApp: NonNullable<typeof state.config.rootApp>): string {
  const made = localStorage.getItem('root-lv');
  if (localStorage.getItem('root') && made !== rootIdentity()) {
    console.warn('Localstorage root app does not match', made, rootIdentity());
    localStorage.removeItem('root');
    localStorage.removeItem('root-lv');
  }
  const updated = localStorage.getItem('root');
  if (updated) {
    console.log('Launching updated root app');
    return updated;
  }
  const { online, url } = rootApp;
  const shipped = !online && url ? { ...rootApp, url: `root:${url}`, dir: '' } : rootApp;
  AppMan.changeApps([shipped], { isOwn: true });
  console.log('Launching original root app');
  return rootApp.name;
}
