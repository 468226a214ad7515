import moment from 'moment';
import type { ShellMessage, ToShell } from '../../../shared/bridge/message.ts';
import type { DeviceProperties } from '../../../shared/wire/device-properties.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import type { UiEvent } from '../../../shared/wire/ui-event.ts';
import type { Element } from '../element/element.ts';
import type { MainFrame } from '../frame/main-frame.ts';
import { Client } from '../namespace.ts';
import { readUserAgent, type Platform } from './user-agent.ts';
import * as viewport from './viewport.ts';

/** Whoever serves the phone's features: a window, or the emulator in its place. */
export interface Shell {
  postMessage(message: ToShell, targetOrigin: string): void;
}

/** Makes the shell's stand-in for pages on no phone. The page's entry sets it; until then nobody serves. */
export const emulator = { start: (_device: Device): Shell => ({ postMessage() {} }) };

/** What a command for the device may run here; every other id is ignored. */
const operations = new Set([
  'processRequest',
  'onMessage',
  'setViewport',
  'sendViewport',
  'updateProp',
  'getProp',
  'setProp',
  'onChangeKeyboardVisibility',
  'changeOrientation',
  'getPhDevOrientation',
  'onBackButton',
  'registerElement',
  'unregisterElement',
]);

/**
 * The client's device object: it knows what the client runs on, and carries messages between the server side and the shell
 * that serves the phone's features.
 */
export class Device implements Platform {
  readonly id = 'device-ui';
  /** Element id to the ids of the shell's messages that the element watches. */
  readonly registeredEleMap = new Map<string, readonly string[]>();

  declare readonly isMobile: boolean;
  declare readonly operatingSystem: string;
  declare readonly operatingSystemVersion: string;
  declare readonly type: Platform['type'];
  declare readonly browserName: string;
  declare readonly browserVersion: string | number;
  declare readonly ua: string;
  readonly userAgent = navigator.userAgent;
  readonly language = navigator.language;
  readonly platform = navigator.platform;

  screenWidth = screen.width;
  screenHeight = screen.height;
  clientWidth = window.innerWidth;
  clientHeight = window.innerHeight;
  deviceOrientation = viewport.windowOrientation();
  readonly viewportParams: viewport.Viewport = {};
  /** The preview page's choice of a phone or not. */
  isMobilePreview?: boolean;
  /** The first word on the viewport has been answered with the phone's own. */
  emulatorsAck = false;
  screenSizeAdjusted = false;
  measuring?: number;

  /** As the shell reports it. */
  keyboardHeight?: number;
  /** The shell runs this app as its first; it does not end by a gesture. */
  rootApp?: boolean;
  launcherID?: string;
  launcherName?: string;

  readonly shell: Shell;
  private readonly isHosted: boolean;
  readonly frame: MainFrame;

  constructor(frame: MainFrame) {
    this.frame = frame;
    Object.assign(this, readUserAgent(this.userAgent, navigator.appName));
    moment.locale([this.language, 'en']);
    const framed = viewport.outerWindow();
    const host = this.isMobile && framed && !viewport.isInPreview() ? framed : undefined;
    const native = Client.resourceHome ? window : host;
    this.isHosted = native !== undefined;
    this.shell = native ?? emulator.start(this);
    Client.eleMap[this.id] = this as never;
    const look = { ios: 'platform-ios', android: 'platform-android' }[this.operatingSystem];
    if (look) document.getElementById('app-ui')?.classList.add(look);
    // Before anything is asked of the shell, and no longer than the app runs.
    window.addEventListener('message', (event) => this.listen(event), { signal: frame.life.signal });
  }

  /** True where a phone's shell hosts the app, false with the emulator. */
  hasNativeShell(): boolean {
    return this.isHosted;
  }

  post(message: ToShell): void {
    this.shell.postMessage(message, '*');
  }

  private listen({ data, source }: MessageEvent<Partial<ShellMessage> | undefined>): void {
    if (typeof data !== 'object' || data === null) return;
    if (data.destination && data.destination !== 'app') return; // others in the page listen for themselves
    if (this.hasNativeShell()) {
      if (data.source === 'shell' && source === (this.shell as unknown)) this.onMessage(data as ShellMessage);
    } else if (this.frame.theme['allowCrossDomainCommands'] === 'true') {
      this.onMessage({ id: 'onCommand', content: { query: { ...data, mode: 'client' } } });
    }
  }

  /** A command of the server side: for the device itself, or for the shell. */
  processRequest(command: UiCommand): void {
    const { obj, id = '', cnt, content } = command;
    if (obj !== this.id) return this.post(command);
    if (!operations.has(id)) return;
    const operation = this[id as keyof this] as (...values: unknown[]) => unknown;
    const { params } = (cnt ?? {}) as { params?: unknown[] };
    operation.apply(this, params ?? [cnt ?? content]);
  }

  /** A message of the shell: elements may watch it, then the client or the server side takes it. */
  onMessage(message: ShellMessage): void {
    for (const [id, ids] of this.registeredEleMap) {
      if (ids.includes(message.id)) Client.eleMap[id]?.['handleRegisteredEvent'](message);
    }
    if (message.client) this.frame.processRequest([message]);
    else this.frame.sendEvents([message as UiEvent]);
  }

  registerElement(element: Element, ids: readonly string[]): void {
    if (element && ids) this.registeredEleMap.set(element.id, ids);
  }
  unregisterElement(element: Element): void {
    this.registeredEleMap.delete(element.id);
  }

  setViewport(
    devicetype?: string | null,
    orientation?: string | null,
    origin?: string,
    physical?: boolean,
  ): void {
    viewport.setViewport(this, devicetype, orientation, origin, physical);
  }
  sendViewport(devicetype?: string, orientation?: string, isMobile?: boolean): void {
    viewport.sendViewport(this, devicetype, orientation, isMobile);
  }
  changeOrientation(): void {
    this.sendViewport(this.type, this.getPhDevOrientation());
  }
  getPhDevOrientation(): 'vertical' | 'horizontal' {
    return viewport.physicalOrientation();
  }
  updateProp(physical?: boolean): void {
    viewport.updateProp(this, physical);
  }

  getProp(): DeviceProperties {
    const { launcherID, launcherName } = this;
    return {
      userAgent: this.userAgent,
      ua: this.ua,
      screenWidth: this.screenWidth,
      screenHeight: this.screenHeight,
      clientWidth: this.clientWidth,
      clientHeight: this.clientHeight,
      language: this.language,
      platform: this.platform,
      deviceType: this.type,
      _isMobile: this.isMobile || this.isMobilePreview,
      _isInsideShell: this.hasNativeShell(),
      deviceOrientation: this.deviceOrientation,
      browserVersion: this.browserVersion,
      browserName: this.browserName,
      operatingSystem: this.operatingSystem,
      operatingSystemVersion: this.operatingSystemVersion,
      timeZone: timeZone(),
      ...(launcherID && { launcherID }),
      ...(launcherName && { launcherName }),
    };
  }

  /** What the shell tells the client alone. */
  setProp({ keyboardHeight, rootApp, keyboard }: Record<string, any>): void {
    if (keyboardHeight) this.keyboardHeight = keyboardHeight as number;
    if (rootApp) this.rootApp = true;
    if (keyboard !== undefined) this.onChangeKeyboardVisibility(keyboard as boolean);
  }
  /** The mobile widget family puts its own in this place. */
  onChangeKeyboardVisibility(_shown: boolean): void {}
  onBackButton(): void {
    this.frame.history.back();
  }
}
Client['Device'] = Device;

/** Older browsers tell it only by way of a date format, which takes 20 ms of the app's start to make. */
function timeZone(): string {
  const { Temporal } = globalThis as { Temporal?: { Now: { timeZoneId(): string } } };
  return Temporal?.Now.timeZoneId() ?? Intl.DateTimeFormat().resolvedOptions().timeZone;
}
