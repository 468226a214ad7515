import type { DeviceProperties } from '../../../shared/wire/device-properties.ts';
import { isOffline } from '../host.ts';
import { markKind } from '../kind.ts';
import { state } from '../process/state.ts';
import type { DeviceObject } from '../services.ts';
import { langCodeOf } from '../text/translate.ts';
import type { Session } from './session.ts';

/** What no client says about itself. */
const kept = new Set(['app', 'id', 'timeZone', 'plugin', 'ipAddress', 'lscookiesNotYetAsked']);

/** The session's device object without any of the phone's plugins: properties and viewport. */
export class PlainDevice implements DeviceObject {
  readonly id = 'device-ui';
  readonly app: Session;
  lscookiesNotYetAsked = true;
  [property: string]: unknown;

  constructor(app: Session) {
    this.app = app;
    app.eleMap[this.id] = this;
  }

  get isMobile(): boolean {
    return Boolean(this['_isMobile']);
  }

  get isInShell(): boolean {
    return Boolean(this['_isInsideShell']);
  }

  get isInsideShell(): boolean {
    return this['_isInsideShell'] === true;
  }

  /** Takes what a client says about itself; an operation or a link is never replaced. */
  setProp(properties: DeviceProperties): void {
    const { timeZone, language } = properties;
    const { app } = this;
    if (timeZone) {
      app.locale.timeZone = timeZone;
      app.locale.setLanguage(language);
    }
    if (language && !app.langCode) app.langCode = langCodeOf(String(language));
    for (const [name, value] of Object.entries(properties)) {
      if (kept.has(name) || name in PlainDevice.prototype) continue;
      this[name] = value;
    }
  }

  sendViewport(origin?: string, physical?: boolean): void {
    const params = [
      this['devicetype'] ?? 'none',
      this['orientation'],
      origin ?? 'server',
      physical ?? Boolean(state.phDeviceConnected),
    ];
    this.app.sendCommands([{ obj: this.id, id: 'setViewport', cnt: { params } }]);
  }

  setViewport(devicetype?: string, orientation?: string, origin?: string, physical?: boolean): void {
    if (state.phDeviceConnected && !physical && origin !== 'server') return;
    if (devicetype) this['devicetype'] = devicetype;
    if (orientation) this['orientation'] = orientation;
    this.sendViewport(origin, physical);
  }

  /** Asks the host to open the guests' browsers once the physical device is there. */
  startGuests(): void {
    if (!isOffline())
      this.app.toParent({ type: 'dm', cnt: { type: 'startGuests', uuid: String(this['uuid'] ?? '') } });
  }
}
markKind(PlainDevice, 'device');
