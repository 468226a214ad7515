import type { Resumer } from '../../shared/coroutine.ts';
import { generateUID24 } from '../../shared/ids.ts';
import type { DeviceProperties } from '../../shared/wire/device-properties.ts';
import { isOffline } from '../core/host.ts';
import { markKind } from '../core/kind.ts';
import { publish } from '../core/namespace.ts';
import { state } from '../core/process/state.ts';
import { processServices, type DeviceObject, type DevicePlugins } from '../core/services.ts';
import type { Session } from '../core/session/session.ts';
import { langCodeOf } from '../core/text/translate.ts';
import { ShellDriver } from '../fs/shell-driver.ts';
import {
  alertCB,
  getPictureCB,
  getScreenshotCB,
  olderForms,
  onPreUpload,
  serverPdf,
  serverPush,
} from './older-proxies.ts';
import { PluginProxy, type DeviceAnswer } from './proxy.ts';
import { keepingKeys } from './push-keys.ts';

/** What a client or a phone's shell says about its device or about a plugin. Nothing else comes from outside. */
const properties = new Set(
  `userAgent ua browserName browserVersion operatingSystem operatingSystemVersion
  platform deviceType deviceOrientation screenWidth screenHeight clientWidth clientHeight
  _isMobile _isInsideShell isPreview launcherID launcherName autk username
  model uuid version name webview batteryLevel isPlugged networkState
  language locale timezone currencyPattern numberPattern monthNames dayNames firstDayOfWeek isDayLightSavingTime`.split(
    /\s+/,
  ),
);

const phoneIsConnected = (): boolean => Object.keys(state.phDeviceConnected ?? {}).length > 0;

/** A session's picture of the phone or browser that runs its client, and the way to the phone's plugins. */
export class Device implements DeviceObject {
  declare readonly app: Session;
  declare readonly id: 'device-ui';
  /** What the clients of a shared session show. */
  declare readonly viewport: { devicetype: string; orientation?: string };
  /** Requests that go on, by name, for `readStates`. */
  declare readonly states: Record<string, { obj: string; id: string; args: unknown[] }>;
  /** Who waits for an answer, by callback id. */
  declare cbmap?: Map<string, Resumer<any>>;
  declare lscookiesNotYetAsked: boolean;
  declare awaitsPicture?: boolean;
  declare readonly notification: DevicePlugins['notification'];
  declare readonly camera: DevicePlugins['camera'];
  declare readonly pdf: DevicePlugins['pdf'];
  declare readonly lscookies: DevicePlugins['lscookies'];
  [property: string]: unknown;

  constructor(app: Session) {
    const own = {
      app,
      id: 'device-ui',
      viewport: { devicetype: 'none' },
      states: {},
      lscookiesNotYetAsked: true,
    };
    Object.assign(this, own);
    app.eleMap[this.id] = this;
    for (const [name, Form] of Object.entries(olderForms)) {
      const field = name === 'LSCookies' ? 'lscookies' : name[0]!.toLowerCase() + name.slice(1);
      if (name !== 'Network') this[field] = new Form(this);
    }
  }

  get isMobile(): boolean {
    return Boolean(this['_isMobile']);
  }
  get isInShell(): boolean {
    return Boolean(this['_isInsideShell']);
  }
  isInsideShell(): boolean {
    return this.isInShell;
  }

  /** Takes what the client or the phone's shell says about the device, or about one of its plugins. */
  setProp({ plugin, timeZone, ...told }: DeviceProperties): void {
    const { app } = this;
    const { language, operatingSystem, launcherID, launcherName } = told;
    if (this.lscookiesNotYetAsked && (isOffline() || operatingSystem === 'ios')) {
      this.lscookiesNotYetAsked = false;
      this.lscookies.getCookies();
    }
    if (timeZone) {
      app.locale.timeZone = String(timeZone);
      app.locale.setLanguage(language);
    }
    if (language && !app.langCode) app.langCode = langCodeOf(String(language));

    const target = plugin ? app.eleMap[`device-${String(plugin)}`] : this;
    if (target === this || target instanceof PluginProxy) {
      const known = Object.entries(told).filter(([name]) => properties.has(name));
      Object.assign(target, Object.fromEntries(known));
    }

    if (isOffline() && this.isInShell) {
      if (!(state.fs instanceof ShellDriver)) state.fs = processServices.createFiles({ app }) ?? state.fs!;
      if (state.info && launcherID) state.info.launcherID = launcherID;
      if (state.info && launcherName) state.info.launcherName = launcherName;
    }
    if (this.isMobile && !this['isPreview'] && app.theme['ionPlatform'])
      app.theme['ionPlatform'] = this['operatingSystem'] === 'ios' ? 'ios' : 'md';
    if (target === this) this.onChange(told);
  }

  /** Told after properties of the device have changed; the app may replace it. */
  onChange(_properties: DeviceProperties): void {}

  lockOrientation(orientation: string): void {
    this.tellShell('lockOrientation', { cnt: orientation });
  }
  unlockOrientation(): void {
    this.tellShell('unlockOrientation');
  }
  /** Keeps the screen awake, or lets it sleep again. */
  keepAwake(status: boolean): void {
    this.tellShell('keepAwake', { cnt: status });
  }
  private tellShell(id: string, content?: { cnt: unknown }): void {
    this.app.sendCommands([{ obj: 'device-device', id, ...content }]);
  }

  // ---- The viewport that the clients of a session share ----

  /** Tells the clients the viewport; while a phone is connected, they adapt to that. */
  sendViewport(origin?: string, physical?: boolean): void {
    const { devicetype, orientation } = this.viewport;
    const isPhysical = physical || (!origin && phoneIsConnected());
    const params = [devicetype, orientation, origin || 'server', isPhysical];
    this.app.sendCommands([{ obj: this.id, id: 'setViewport', cnt: { params } }]);
  }
  /** A client shows another viewport. A connected phone has its own, which no browser changes. */
  setViewport(devicetype?: string, orientation?: string, origin?: string, physical?: boolean): void {
    if (phoneIsConnected() && !physical && origin !== 'server') return;
    if (devicetype) this.viewport.devicetype = devicetype;
    if (orientation) this.viewport.orientation = orientation;
    this.sendViewport(origin, physical);
  }
  /** Asks the host to open the guests' browsers, now that the phone's client runs. */
  startGuests(): void {
    const uuid = String(this['uuid'] ?? '');
    this.app.toParent({ type: 'dm', cnt: { type: 'startGuests', uuid } });
  }

  // ---- Plugins ----

  /** Puts the server side's own functions back on the proxies that an app has installed. */
  initPlugins(): void {
    Object.assign(this.notification, serverPush, {
      alertCB,
      register: keepingKeys(this.notification.register),
    });
    Object.assign(this.camera, { onPreUpload, getPictureCB, getScreenshotCB });
    if (!isOffline()) Object.assign(this.pdf, serverPdf);
  }
  /** Repeats the requests that go on, for a client that has not heard them. */
  readStates(): void {
    for (const { obj, id, args } of Object.values(this.states)) this.app.eleMap[obj]![id](...args);
  }
  /** Answers whether the client runs on a phone or tablet. */
  isMobileDevice(done?: (isMobile: boolean) => void): void {
    const type = this['deviceType'];
    if (!type) throw 'device not ready';
    done?.(type === 'smartphone' || type === 'tablet');
  }

  /** Keeps a callback until its answer comes and gives the id for the request; null without a callback. */
  gencb(done?: Resumer<any>): string | null {
    if (!done) return null;
    const id = generateUID24();
    (this.cbmap ??= new Map()).set(id, done);
    return id;
  }
  /** Hands an answer to whoever waits for it; any other is dropped. */
  cb(answer: DeviceAnswer): void {
    this.takeCallback(answer.cbId)?.(answer.result, answer.error);
  }
  takeCallback(id: string | null | undefined): Resumer<any> | undefined {
    const callback = this.cbmap?.get(id!);
    this.cbmap?.delete(id!);
    return callback;
  }
}
markKind(Device, 'device');
publish('Device', Device);
for (const [name, Form] of Object.entries(olderForms)) publish(`Device.${name}`, Form);
