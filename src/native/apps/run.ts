import { phone } from '../../web/phone/host.ts';
import { localServer } from '../../web/phone/local-server.ts';
import { ac, rc } from '../page/classes.ts';
import { restart } from '../page/restart.ts';
import { setText, t } from '../page/texts.ts';
import * as plugins from '../plugins/manager.ts';
import { isIOS, state } from '../state.ts';
import type { AppDef } from './app.ts';
import { closeSockets, containerOf, startInPlace, tellEnd } from './in-place.ts';
import { findInstalled, shippedFolder, startPage } from './install.ts';
import { emptyRecord } from './record.ts';

/** Starting and stopping an app in a frame over the launcher's page. */

export type AppRun =
  | { at: 'off' }
  | { at: 'starting' | 'running'; frame: HTMLElement; origin?: string | undefined }
  /** Nothing reaches it any more, and its frame goes after its last movement. */
  | { at: 'leaving'; frame: HTMLElement; finish(): void };

/** How long the frame of a stopped app is still shown. */
const goodbye = { root: 10, other: 700 };

export function start(app: AppDef, params: AppDef['startParams']): void {
  if (app.run.at === 'leaving') app.run.finish();
  app.startParams = params ?? app.startParams; // a custom address may have come before the launcher's own start
  app.isCalled ||= params !== undefined;
  const { run } = app;
  if (run.at === 'starting' || run.at === 'running') {
    if (app.record.online && !app.isInPlace()) reload(app, run.frame as HTMLIFrameElement);
    else passParams(app);
  } else if (canStart(app)) (app.isInPlace() ? openHere : open)(app);
  else app.startParams = undefined;
}

/** An online app needs the network, an offline one its package. */
export const canStart = ({ record }: AppDef): boolean =>
  record.online ? !state.isOffline : record.installed;

function open(app: AppDef): void {
  const frame = document.createElement('iframe');
  frame.id = app.name;
  frame.className = app.root ? 'app-ui root' : 'app-ui';
  frame.style.border = '0';
  app.run = { at: 'starting', frame };
  const show = (address: string): void => {
    if (app.run.at === 'off' || app.run.frame !== frame) return;
    frame.src = address;
    document.body.append(frame);
    app.owner.redraw(app);
    const { kick, online } = app.record;
    if (kick && online && isIOS()) {
      setTimeout(() => {
        if (app.run.at === 'starting' && app.run.frame === frame) reload(app, frame);
      }, kick);
    }
  };
  addressOf(app)
    .then(show)
    .catch((error) => abandon(app, frame, error));
}

/** Opens the app in the launcher's own page. */
function openHere(app: AppDef): void {
  const container = containerOf(app);
  app.run = { at: 'starting', frame: container };
  app.owner.redraw(app);
  folderOf(app)
    .then((folder) => startInPlace(app, container, folder))
    .catch((error) => abandon(app, container, error));
}

/** The next start may do better. */
function abandon(app: AppDef, frame: HTMLElement, error: unknown): void {
  console.error(`${app.name} can't start:`, error);
  if (app.run.at !== 'starting' || app.run.frame !== frame) return;
  app.run = { at: 'off' };
  app.owner.redraw(app);
}

async function addressOf(app: AppDef): Promise<string> {
  if (app.record.online) return app.record.url;
  const folder = await folderOf(app);
  const token = localServer.token ? `&${localServer.token}` : '';
  return `${folder}${startPage}?${encodeURIComponent(app.record.version)}${token}`;
}

/** Where the app's package is. */
async function folderOf(app: AppDef): Promise<string> {
  const shipped = shippedFolder(app.name);
  if (app.record.online || !app.record.dir) return shipped;
  try {
    await takePackage(app);
  } catch (error) {
    if (!app.root) throw error;
    console.error(
      'The installed package is out of reach; the one that came with the launcher starts:',
      error,
    );
    return shipped;
  }
  if (!app.record.dir && !app.root) throw new Error('its package is gone');
  return app.record.dir || shipped;
}

/** Finds the package that the app starts with from now on. The phone may have moved, or lost, what was installed. */
export async function takePackage(app: AppDef): Promise<void> {
  const { version, buildDate } = emptyRecord;
  const lost = { version, buildDate, dir: '', installed: app.root };
  const found = await findInstalled(app.name);
  app.record = { ...app.record, ...(found ?? lost) };
  app.waiting = undefined;
  app.owner.save();
}

/** The app begins anew: what its page has opened goes, and the parameters wait for the next page's first screen. */
function reload(app: AppDef, frame: HTMLIFrameElement): void {
  if (app.run.at === 'running') plugins.stopApp(app);
  app.run = { at: 'starting', frame };
  frame.src = app.record.url;
}

function passParams(app: AppDef): void {
  if (!app.startParams || app.run.at !== 'running') return;
  app.sendMessage({ id: 'onCommand', content: { query: app.startParams } });
  app.startParams = undefined;
}

/** The app's first screen stands. */
export function onLoad(app: AppDef, { sid }: { sid?: string | undefined } = {}): void {
  if (sid) app.sid = sid;
  const { run } = app;
  if (run.at !== 'starting') return;
  run.at = 'running';
  if (app.root) run.frame.classList.add('effect-fadeIn');
  else {
    ac('wrapper', isIOS() ? 'effect-scaleDown' : 'effect-fadeOut');
    run.frame.classList.add('effect-moveFromRight');
  }
  plugins.startApp(app);
  app.sendMessage({ obj: 'device-ui', id: 'startGuests' });
  passParams(app);
  app.owner.redraw(app);
}

/** Ends the app, which may have asked for it itself. */
export function stop(app: AppDef, byItself: boolean): void {
  const { run } = app;
  if (run.at === 'off' || run.at === 'leaving') return;
  app.startParams = undefined;
  const title = document.getElementById('wait-msg');
  if (byItself && title) setText(title, t('wait-msg') ?? '');
  rc('wrapper', 'effect-scaleDown');
  rc('wrapper', 'effect-fadeOut');
  if (!app.root) run.frame.classList.remove('effect-moveFromRight');
  else if (byItself && phone.exit) return phone.exit();

  const timer = setTimeout(() => finish(), app.root ? goodbye.root : goodbye.other);
  const finish = (): void => {
    clearTimeout(timer);
    phone.statusBar.overlaysWebView(false);
    remove(app, run.frame);
  };
  app.run = { at: 'leaving', frame: run.frame, finish };
  plugins.stopApp(app);
  if (app.isInPlace()) tellEnd();
}

/** Takes the app out of the page. The first app starts again with the launcher. */
function remove(app: AppDef, frame: HTMLElement): void {
  frame.remove();
  app.run = { at: 'off' };
  app.owner.redraw(app);
  if (!app.root && !app.isInPlace()) return;
  closeSockets();
  // The preview's connection ends with this page; the next one opens it again.
  if (app.ide && state.isPreviewing) sessionStorage.setItem('reconnect', 'true');
  restart();
}
