import type { DeviceProperties } from '../../../shared/wire/device-properties.ts';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import type { MainFrame } from '../frame/main-frame.ts';
import { appContainer, Client } from '../namespace.ts';

/** The client's device object. */
export class Device {
  readonly id = 'device-ui';
  isMobile = false;
  operatingSystem = 'linux';
  operatingSystemVersion = 'not available';
  rootApp?: boolean;
  private readonly frame: MainFrame;

  constructor(frame: MainFrame) {
    this.frame = frame;
    Client.eleMap[this.id] = this as never;
  }
  hasNativeShell(): boolean {
    return false;
  }
  post(_message: unknown): void {}
  getProp(): DeviceProperties {
    return { userAgent: navigator.userAgent, language: navigator.language };
  }
  updateProp(): void {}
  setViewport(): void {
    appContainer().style.visibility = '';
  }
  processRequest({ obj, id, cnt }: UiCommand): void {
    if (obj === this.id && id === 'setViewport') this.setViewport();
    void cnt;
    void this.frame;
  }
}
