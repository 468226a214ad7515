import type { Resumer } from '../../shared/coroutine.ts';
import type { UiCommand } from '../../shared/wire/ui-command.ts';
import { markKind } from '../core/kind.ts';
import type { Session } from '../core/session/session.ts';
import type { Device } from './device.ts';

/** The content of an answer of the device. */
export interface DeviceAnswer<R = unknown> {
  result?: R;
  error?: unknown;
  /** As the request carried it. */
  cbId?: string | null;
}

/** The server side's face of one plugin of the phone. Its answers and events arrive as events for its id. */
export class PluginProxy {
  declare readonly device: Device;
  declare readonly id: string;
  /** The callback of the latest request that has an answer, for devices that send no callback id back. */
  declare cb?: ((...answer: any[]) => void) | undefined;
  /** The method of that request. */
  declare asked?: string;

  constructor(device: Device, plugin: string) {
    Object.assign(this, { device, id: `device-${plugin}` });
    device.app.eleMap[this.id] = this;
  }

  get app(): Session {
    return this.device.app;
  }
}
markKind(PluginProxy, 'device');

/** Arguments by their names, in the order of the names. */
export const named = (names: readonly string[], args: readonly unknown[]): Record<string, unknown> =>
  Object.fromEntries(names.map((name, i) => [name, args[i]]));

const forPicture = ['getPicture', 'getScreenshot'];

export function send({ device, app, id: obj }: PluginProxy, id: string, more: Partial<UiCommand>): UiCommand {
  const command = { obj, id, ...more };
  if (obj === 'device-camera' && forPicture.includes(id)) device.awaitsPicture = true;
  app.sendCommands([command]);
  return command;
}

/** The callback that waits for this method's answer; the proxy then waits for none any more. */
export function takeCallback(proxy: PluginProxy, method: string): Resumer<any> | undefined {
  if (proxy.asked !== method) return undefined;
  const { cb } = proxy;
  proxy.cb = undefined;
  return cb;
}
