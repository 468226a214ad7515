import { bridges, launcher, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import { region } from './region.ts';

/** Tells the apps what they run on, and when its battery or network changes. */

/** A connection that is lost for so short a time is not worth telling. */
const offlineDelay = 300;
/** After the phone says that it is online, the type of the connection may take a while to come. */
const probeInterval = 300;
const probes = 30;

let properties: Record<string, unknown> = {};

function tell(changed: Record<string, unknown>): void {
  Object.assign(properties, changed);
  launcher.onDeviceChange(changed);
}

function watchNetwork(): void {
  let waiting: { for: 'offline' | 'online'; timer: number } | undefined;
  const wait = (what: 'offline' | 'online', ms: number, act: () => void): void => {
    clearTimeout(waiting?.timer);
    const timer = window.setTimeout(() => {
      waiting = undefined;
      act();
    }, ms);
    waiting = { for: what, timer };
  };
  const probe = (left: number): void =>
    wait('online', probeInterval, () => {
      const networkState = phone.network.type();
      properties['networkState'] = networkState;
      if (networkState === 'none') return left > 1 ? probe(left - 1) : undefined;
      console.log(`NETWORK ONLINE status=${networkState}`);
      tell({ networkState });
    });
  document.addEventListener('offline', () => {
    launcher.setOffline(true);
    if (waiting?.for === 'offline') return;
    wait('offline', offlineDelay, () => {
      console.log('NETWORK OFFLINE status=none');
      tell({ networkState: 'none' });
    });
  });
  document.addEventListener('online', () => {
    launcher.setOffline(false);
    if (waiting?.for !== 'online') probe(probes);
  });
}

const ignore = (): void => {}; // not every phone lets pages decide

interface Orientation {
  lock?(orientation: string): Promise<void>;
  unlock(): void;
}
const orientationOf = (of: Screen): Orientation | undefined => of.orientation as Orientation | undefined;

const commands = {
  lockOrientation(orientation: string) {
    orientationOf(screen)?.lock?.(orientation).catch(ignore);
  },
  unlockOrientation: () => orientationOf(screen)?.unlock(),
  keepAwake(isAwake: unknown) {
    if (isAwake === true) phone.sleep.prevent();
    else phone.sleep.allow();
  },
} satisfies Commands<'device'>;

bridges['Device'] = {
  commands,
  async start() {
    const { model, platform, uuid, version } = phone.device.read();
    const networkState = phone.network.type();
    properties = { model, platform, uuid, version, networkState, ...region() };
    if (networkState === 'none') launcher.setOffline(true);
    watchNetwork();
    phone.battery.watch(({ level: batteryLevel, isPlugged }) => tell({ batteryLevel, isPlugged }));
    properties['name'] = await phone.device.name();
  },
  startApp(app) {
    const { launcherID, launcherName } = launcher.config;
    const { autk, username } = launcher.profileData ?? {};
    const account = { ...(autk && { autk }), ...(username && { username }) };
    app.setProp({ ...properties, launcherID, launcherName, ...account });
    if (app.root) app.setProp({ rootApp: true }, true);
  },
  stopApp() {
    phone.sleep.allow();
    orientationOf(screen)?.unlock();
  },
};
