import {
  emulations,
  type AppFiles,
  type Emulator,
  type EmulatorRequest,
} from '../../shared/bridge/emulation.ts';
import type { DeviceCommand, ShellMessage, ToShell } from '../../shared/bridge/message.ts';
import { Client } from '../runtime/namespace.ts';
import { getRESTQueryString } from '../runtime/requests.ts';
import { classesMap } from './plugins.ts';

/** Where the scripts of the plugins' browser sides lie, seen from the page. */
const scripts = 'objects/base/shellEmulator/plugins/';

/** How long the window may be without focus before the app counts as paused. */
const pauseAfter = 500;

/**
 * Stands in for the phone's shell in a browser. It takes the same commands and gives the same answers, straight to the
 * device object; each plugin is loaded when the app first uses it and then kept under its key.
 */
export class ShellEmulator implements Emulator {
  static readonly classesMap = classesMap;

  readonly device: { onMessage(message: ShellMessage): void };
  isNotSlave = true;
  paused = false;
  pauseTimerId: number | undefined;
  /** Plugins on their way; all that asks for one meanwhile waits for the same script. */
  private readonly loading = new Map<string, HTMLScriptElement>();
  [plugin: string]: unknown;

  constructor(device: ShellEmulator['device']) {
    this.device = device;
    this.watchFocus();
  }

  postMessage(command: ToShell | undefined, _targetOrigin?: string): void {
    if (!command || typeof command !== 'object' || !('obj' in command) || !command.obj) return;
    const key = command.obj.slice('device-'.length);
    const request = this.requestOf(command, key);
    if (!Object.hasOwn(classesMap, key)) request.setError('Plugin not found');
    else if (this[key]) this.callMethod(command, key, request);
    else {
      const script = this.loading.get(key) ?? this.load(key);
      script.addEventListener('load', () => this.callMethod(command, key, request, !this[key]));
      script.addEventListener('error', () => request.setError('Plugin not available'));
    }
  }

  private load(key: string): HTMLScriptElement {
    const [, folder] = classesMap[key]!;
    const script = document.createElement('script');
    script.src = `${scripts}${folder ? `${folder}/` : ''}${key}.js`;
    this.loading.set(key, script);
    const forget = (): void => void this.loading.delete(key);
    script.addEventListener('load', forget);
    script.addEventListener('error', forget);
    document.body.append(script);
    return script;
  }

  callMethod({ id = '' }: DeviceCommand, key: string, request: EmulatorRequest, create?: boolean): void {
    if (create) {
      const plugin = emulations[classesMap[key]![0]];
      if (!plugin) return request.setError('Plugin not available');
      this[key] = new plugin(this);
    }
    this.isNotSlave = Client.clientType !== 'guest';
    const plugin = this[key] as Record<string, unknown>;
    const method = id in Object.prototype ? undefined : plugin[id];
    if (typeof method === 'function') method.call(plugin, request);
    else request.setError('Method not found');
  }

  private requestOf({ obj, id: method = '', cnt, cbId }: DeviceCommand, plugin: string): EmulatorRequest {
    return {
      method,
      plugin,
      cbId,
      params: (cnt || {}) as Record<string, unknown>,
      setResult: (result, { id = `${method}CB`, client, ...others } = {}) => {
        const own = client ? { client } : {};
        if ('cnt' in others) this.sendMessage({ id, cnt: others.cnt, ...own });
        else this.sendMessage({ obj: obj!, id, content: { result, cbId }, ...own });
      },
      setError: (error) => this.sendMessage({ obj: obj!, id: `${method}CB`, content: { error, cbId } }),
    };
  }

  sendMessage(message: ShellMessage): void {
    this.device.onMessage(message);
  }

  sendEvent({ plugin, result }: EmulatorRequest, name: string, objId?: string): void {
    this.sendMessage({ obj: objId ?? `device-${plugin}`, id: `on${name}`, content: result });
  }

  uploadAddress(query: Readonly<Record<string, string>>): string {
    return getRESTQueryString(query);
  }
  get files(): AppFiles | undefined {
    return (Client.Proxy?.session as { fs?: AppFiles } | undefined)?.fs;
  }

  /** The app pauses when its window loses the focus for a while, as on a phone when another app comes to the front. */
  private watchFocus(): void {
    const blur = (): void => {
      this.pauseTimerId ??= window.setTimeout(() => {
        this.pauseTimerId = undefined;
        if (document.hasFocus()) return blur(); // it is in a frame of the app, whose end it won't tell
        this.paused = true;
        this.sendMessage({ id: 'onPause', content: {} });
      }, pauseAfter);
    };
    const focus = (): void => {
      if (this.pauseTimerId !== undefined) {
        clearTimeout(this.pauseTimerId);
        this.pauseTimerId = undefined;
      } else if (this.paused) {
        this.paused = false;
        this.sendMessage({ id: 'onResume', content: {} });
      }
    };
    try {
      for (const place of [document, window, window.top ?? window]) {
        place.onblur = blur;
        place.onfocus = focus;
      }
    } catch {
      console.warn('pause/resume events not available'); // the top window belongs to another site
    }
  }
}
Object.assign(Client, { ShellEmulator, Plugins: emulations });
