import { bridges, launcher } from '../shared/bridge/phone.ts';
import { phone } from '../web/phone/host.ts';
import { localServer } from '../web/phone/local-server.ts';
import { removePackages, removeUnfinished } from './apps/install.ts';
import { AppMan } from './apps/manager.ts';
import { rootIdentity } from './apps/update.ts';
import { loadApps, wireAccount } from './account/forms.ts';
import { LumAPI } from './account/client.ts';
import {
  closeConnection,
  openConnection,
  setDeveloperMode,
  verifyConnectionData,
  wireConnection,
} from './ide/connection.ts';
import { ac, fill, offer, onTap, rc, valueOf } from './page/classes.ts';
import { colorPage, getPrimaryButton, showPage } from './page/page.ts';
import type { Page } from './page/screens.ts';
import { translate } from './page/texts.ts';
import { TH } from './page/touch.ts';
import { bridgeOf, loadBridges } from './plugins/manager.ts';
import { isIOS, state } from './state.ts';
import { updateAll } from './updates.ts';

/** From the page's load until the first app starts, or the launcher shows itself. */

const rootDelay = 100;
const serverDelay = 100;
/** How often the phone's web server is asked for, before the launcher goes on without it. */
const serverPasses = 100;

export async function init(): Promise<void> {
  const isReady = phone.isPresent() && new Promise((done) => document.addEventListener('deviceready', done));
  AppMan.init({ update: updateAll, back: onBackButton });
  translate();
  state.isOffline = false;
  state.UIWebView = state.config.UIWebView;
  initUserInterface();
  Object.defineProperties(launcher, Object.getOwnPropertyDescriptors(bridgeServices));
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
  setOffline,
  onDeviceChange: (properties, client) => AppMan.onDeviceChange(properties, client),
  sendMessage: AppMan.sendMessage,
  disableBackButton: AppMan.disableBackButton,
};

/** An iPhone's newer web view may reach files only through a web server on the phone. It takes a while to start. */
async function findLocalServer(): Promise<void> {
  const { localServer: server } = phone;
  if (!server || !isIOS() || state.UIWebView) return;
  const keep = (name: 'port' | 'token', answer: Promise<number | string>): void =>
    void answer.then(
      (found) => Object.assign(localServer, { [name]: found }),
      () => {}, // it is asked again
    );
  for (let pass = 0; pass < serverPasses; pass++) {
    keep('port', server.port());
    keep('token', server.token());
    console.log('WKWebVIew port not acquired, delaying pluginComplete');
    await new Promise((done) => setTimeout(done, serverDelay));
    if (localServer.port && localServer.token) {
      console.log(`Local web server port = ${localServer.port}`);
      return;
    }
  }
  console.error('The phone has no web server: installed apps are out of reach');
}

/** Wires the controls of the launcher's page, as far as this launcher offers them. */
function initUserInterface(): void {
  colorPage();
  state.page = 'main';
  const wrapper = document.getElementById('wrapper');
  if (isIOS() && wrapper) TH.init(wrapper);
  wireAccount(setDeveloperMode);
  wireConnection();
  ac(getPrimaryButton(), 'btn-primary');
  onTap('btn-back', goBack);
  offer('apps-search', state.config.appFilter);
  document
    .getElementById('search-field')
    ?.addEventListener('input', () => AppMan.filterApps(valueOf('search-field')));
}

const goBack = (): void => showPage(state.profileData ? 'apps' : 'main');

/** The phone's back key on the launcher's own pages. */
function onBackButton(): void {
  if (state.page === 'connection') closeConnection();
  else if (state.page === 'main' || state.page === 'apps') phone.exit?.();
  else goBack();
}

const needsNetwork = [
  ...['btn-login', 'btn-signup', 'btn-connect', 'btn-qrcode', 'btn-recover'],
  ...['icon-connect', 'icon-refresh'],
];

/** The phone has lost its network, or has found one. */
export function setOffline(isOffline: boolean): void {
  if (state.isOffline === isOffline) return;
  state.isOffline = isOffline;
  const disable = (id: string, isOff: boolean): void =>
    void document.getElementById(id)?.toggleAttribute('disabled', isOff);
  for (const id of needsNetwork) disable(id, isOffline);
  disable('icon-logout', isOffline && !state.config.logoutOffline);
  AppMan.redraw();
  if (state.page === 'apps') loadApps();
  else showPage(state.page as Page);
  if (!isOffline) void LumAPI.init();
}

function begin(): void {
  const reconnects = sessionStorage.getItem('reconnect');
  AppMan.loadApps();
  const { rootApp } = state.config;
  if (rootApp) {
    const name = chooseRoot(rootApp);
    setTimeout(() => AppMan.startApp(name), rootDelay);
  } else void showLauncher(!reconnects);
  void removeUnfinished();
  updateAll();
  if (bridges['Device']) nameDevice().catch((error) => console.warn('The phone has no name:', error));
  if (reconnects) setTimeout(reconnect, reconnectDelay);
}

async function nameDevice(): Promise<void> {
  const name = await phone.device.name();
  if (!valueOf('connect-devicename')) fill('connect-devicename', name);
}

async function showLauncher(showsApps: boolean): Promise<void> {
  await LumAPI.recall();
  if (state.profileData) loadApps({ takesList: false, isShown: showsApps });
  rc('wrapper', 'hidden');
  void bridgeOf('BarcodeScanner').then((scanner) => offer('btn-qrcode-cont', Boolean(scanner)));
  void bridgeOf('SplashScreen').then((splash) => splash?.commands['hide']?.({}, undefined as never));
  await LumAPI.refreshUnlessPreviewing();
}

const reconnectDelay = 200;

/** An app of the design environment had this page loaded again. */
function reconnect(): void {
  sessionStorage.removeItem('reconnect');
  if (verifyConnectionData()) void openConnection();
}

/** The first app: the one that an update has brought, or the one that came with the launcher. */
function chooseRoot(rootApp: NonNullable<typeof state.config.rootApp>): string {
  const updated = localStorage.getItem('root');
  const made = localStorage.getItem('root-lv');
  if (updated && made === rootIdentity()) {
    console.log('Launching updated root app');
    return updated;
  }
  if (updated) {
    console.warn('Localstorage root app does not match', made, rootIdentity());
    localStorage.removeItem('root');
    localStorage.removeItem('root-lv');
    removePackages(updated).catch((error) => console.warn('An old package stays:', error));
  }
  const { online, url } = rootApp;
  const shipped = !online && url ? { ...rootApp, url: `root:${url}`, dir: '' } : rootApp;
  AppMan.changeApps([shipped], { isOwn: true });
  console.log('Launching original root app');
  return rootApp.name;
}
