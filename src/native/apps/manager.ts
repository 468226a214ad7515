import type { ShellMessage } from '../../shared/bridge/message.ts';
import { getMobileOperatingSystem, state } from '../state.ts';
import { AppDef } from './app.ts';
import { filterBoxes, removeBox, updateBox } from './box.ts';
import { onMessage } from './channel.ts';
import { readCustomUrl, type CustomUrl } from './custom-url.ts';
import { readConfig } from './record.ts';
import { uninstall } from './install.ts';

/** All apps that the launcher hosts: their list, and what reaches them from the phone. */

/** By name, in the order in which they have come. */
let apps = new Map<string, AppDef>();
/** Custom addresses that came before the list was there. */
let isLoaded = false;

const listKey = 'app-list';

const redraw = (app: AppDef): void => updateBox(app, deleteApp);
const owner = { save: saveApps, redraw };

function loadApps(): void {
  for (const app of apps.values()) removeBox(app);
  apps = new Map();
  for (const entry of storedList()) add(entry, true);
  isLoaded = true;
  for (const app of apps.values()) redraw(app);
}

function storedList(): unknown[] {
  try {
    const list: unknown = JSON.parse(localStorage.getItem(listKey) ?? '[]');
    return Array.isArray(list) ? list : [];
  } catch {
    console.error('The list of apps is damaged');
    return [];
  }
}

function saveApps(): void {
  const entries = [...apps.values()].map((app) => app.getConfig()).filter(Boolean);
  try {
    localStorage.setItem(listKey, JSON.stringify(entries));
  } catch (error) {
    console.error('The list of apps was not stored:', error); // the apps run without it
  }
}

function add(entry: unknown, isOwn: boolean): void {
  const config = readConfig(entry, getMobileOperatingSystem(), isOwn);
  if (!config) return console.warn('An entry of a list names no app');
  const known = apps.get(config.name);
  if (known) known.change(config);
  else apps.set(config.name, new AppDef(config, isOwn, owner));
}

/** Takes a list of apps over. With `reset` it replaces the one before: apps that it does not name are no longer shown. */
function changeApps(list: readonly unknown[], { reset = false, isOwn = false } = {}): void {
  if (reset) {
    for (const { record } of apps.values()) if (!record.beta) record.visible = false;
  }
  for (const entry of list) {
    const { ide, root } = (entry ?? {}) as { ide?: unknown; root?: unknown };
    add(ide || root ? entry : { ...(entry as object), visible: true }, isOwn);
  }
  for (const app of apps.values()) redraw(app);
  saveApps();
}

function deleteApp(name: string): void {
  const app = apps.get(name);
  if (!app) return;
  app.record.visible = false; // a frame that leaves, or an installation that ends, draws the box again
  app.stop();
  removeBox(app);
  apps.delete(name);
  saveApps();
  if (!app.record.online) {
    app.lastInstall
      .then(() => (apps.has(name) ? undefined : uninstall(name))) // a list may have brought it back
      .catch((error) => console.warn(`${name} was not removed whole:`, error));
  }
}

// ---- Messages ----

function receiveMessage(event: MessageEvent): void {
  const { data } = event;
  if (data?.source === 'shell' || (typeof data === 'string' && data.startsWith('setImmediate$'))) return;
  const app = getAppBySource(event.source);
  if (app) onMessage(app, event);
}

function getAppBySource(source: unknown): AppDef | undefined {
  if (!source) return undefined;
  return [...apps.values()].find((app) => {
    if (app.run.at === 'off') return false;
    const place = app.isInPlace() ? window : (app.run.frame as HTMLIFrameElement).contentWindow;
    return place === source;
  });
}

const sendMessage = (message: ShellMessage): void => {
  for (const app of apps.values()) app.sendMessage(message);
};

// ---- What the phone tells ----

let isPaused = false;

function pause(content: object): void {
  if (!isPaused) sendMessage({ id: 'onPause', content });
  isPaused = true;
}
function resume(content: object): void {
  if (isPaused) sendMessage({ id: 'onResume', content });
  isPaused = false;
}

/** Apps look for updates a while after the launcher has come back to the front. */
const updateDelay = 1000;

/** What the phone tells when there is no app for it. */
interface Listeners {
  update: () => void;
  back: () => void;
}

function init({ update, back }: Listeners): void {
  window.addEventListener('message', receiveMessage);
  document.addEventListener('pause', () => pause({}));
  document.addEventListener('resign', () => pause({ resign: true }));
  document.addEventListener('active', () => resume({ active: true }));
  document.addEventListener('resume', () => {
    resume({});
    setTimeout(update, updateDelay);
  });
  document.addEventListener(
    'backbutton',
    () => {
      if (Date.now() < ignoresBackUntil) return;
      // The history is one for the launcher and its frames, so this step reaches the app, which knows what to do with it.
      if (appOnTop()) history.back();
      else back();
    },
    true,
  );
}

let ignoresBackUntil = 0;
function disableBackButton(ms = 0): void {
  ignoresBackUntil = Date.now() + ms;
}

/** Later frames lie over earlier ones. */
function appOnTop(): AppDef | undefined {
  const running = [...apps.values()].filter(({ run }) => run.at === 'starting' || run.at === 'running');
  const nodes = [...document.body.children].reverse();
  const frame = nodes.find((node) => running.some(({ run }) => run.at !== 'off' && run.frame === node));
  return running.find(({ run }) => run.at !== 'off' && run.frame === frame);
}

// ---- Custom addresses ----

/** How long a custom address waits for the list of apps, again and again. */
const urlDelay = 500;

/** The phone calls this with every address that has opened the launcher. What it carries may be secret. */
function handleOpenURL(url: string): void {
  if (!isLoaded) {
    setTimeout(handleOpenURL, urlDelay, url);
    return;
  }
  const { command, params } = readCustomUrl(url);
  console.log('handleOpenURL', command);
  const app = apps.get(command);
  if (app) app.start(params);
  else if (command.toLowerCase() === 'luminstall' && state.config.lumInstallCmd) AppMan.installByUrl(params);
}

export const AppMan = {
  get apps(): ReadonlyMap<string, AppDef> {
    return apps;
  },
  init,
  loadApps,
  saveApps,
  changeApps,
  startApp: (name: string): void => apps.get(name)?.start(),
  stopApp: (name: string): void => apps.get(name)?.stop(),
  deleteApp,
  sendMessage,
  onDeviceChange(properties: Record<string, unknown>, client = false): void {
    for (const app of apps.values()) app.setProp(properties, client);
  },
  updateParams(params: Record<string, unknown>): void {
    for (const app of apps.values()) app.updateParams(params);
    localStorage.setItem('app-params', JSON.stringify(params));
  },
  /** Shows the apps whose names hold the text. */
  filterApps: (text: string): void => filterBoxes(apps.values(), text),
  redraw(): void {
    for (const app of apps.values()) redraw(app);
  },
  isLoading: (): boolean => [...apps.values()].some((app) => app.isLoading()),
  disableBackButton,
  receiveMessage,
  getAppBySource,
  handleOpenURL,
  /** The console account names an app for a custom address. */
  installByUrl(_params: CustomUrl['params']): void {},
  /** An app has come by a custom address. */
  onInstalled(): void {},
};
