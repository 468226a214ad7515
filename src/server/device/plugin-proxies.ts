import { plugins, type PluginName } from '../../shared/bridge/plugins.ts';
import { wait, type Resumer, type Waiting } from '../../shared/coroutine.ts';
import type { UiCommand } from '../../shared/wire/ui-command.ts';
import type { Session } from '../core/session/session.ts';
import type { File } from '../fs/file.ts';
import type { PdfOptions, PushSettings } from './cloud.ts';
import type { Device } from './device.ts';
import type { serverPush } from './older-proxies.ts';
import { named, PluginProxy, send, takeCallback, type DeviceAnswer } from './proxy.ts';

/**
 * The proxies of the phone's plugins, made of the table of plugins. Their methods stand on one prototype a plugin, which
 * all sessions share.
 */

type Texts =
  | 'buttonName'
  | 'calendarName'
  | 'color'
  | 'defaultText'
  | 'html'
  | 'key'
  | 'message'
  | 'path'
  | 'senderID'
  | 'sql'
  | 'src'
  | 'title'
  | 'url';
type Numbers = 'count' | 'frequency' | 'limit' | 'milliseconds' | 'time' | 'volume';
type Flags = 'hide' | 'status';

/** What an argument may be, told by its name. Whatever is not listed here is the plugin's own affair. */
type ValueOf<Name> = Name extends Texts
  ? string
  : Name extends Numbers
    ? number
    : Name extends Flags
      ? boolean
      : Name extends 'options'
        ? object
        : unknown;
type ValuesOf<Names extends readonly string[]> = { -readonly [I in keyof Names]?: ValueOf<Names[I]> };

/** The results that the system's own code works with. */
interface Results {
  notification: {
    alert: DeviceAnswer;
    /** The number of the pressed button, from 1. */
    confirm: number;
    prompt: { buttonIndex: number; input1: string };
    /** The push token. */
    register: string;
    getBadge: number;
  };
}
type ResultOf<P, M> = P extends keyof Results
  ? M extends keyof Results[P]
    ? Results[P][M]
    : unknown
  : unknown;

/**
 * One plugin as app code sees it. A method that has an answer can be waited for where it is called, or takes a callback
 * behind its arguments; with neither, nobody hears the answer. Handlers of events are the app's to set.
 */
export type Plugin<P extends PluginName> = PluginProxy & {
  [M in keyof (typeof plugins)[P]['asks']]: (typeof plugins)[P]['asks'][M] extends infer Names extends
    readonly string[]
    ? (...args: [...ValuesOf<Names>, done?: Resumer<ResultOf<P, M>>]) => Waiting<ResultOf<P, M>>
    : never;
} & {
  [M in keyof (typeof plugins)[P]['tells']]: (typeof plugins)[P]['tells'][M] extends infer Names extends
    readonly string[]
    ? (...args: ValuesOf<Names>) => void
    : never;
} & { [E in (typeof plugins)[P]['events'][number] as `on${E}`]?: (event: any) => void };

/** What the cloud does on the plugin's behalf has its own arguments. */
type Notification = Omit<Plugin<'notification'>, 'push' | 'generateKeys'> & typeof serverPush & PushSettings;
type Pdf = PluginProxy & {
  [M in 'fromURL' | 'fromData']: (
    page: string,
    options?: PdfOptions,
    done?: Resumer<File | string>,
  ) => Waiting<File | string>;
};

type FromTable = { [P in Exclude<PluginName, 'notification' | 'pdf'>]: Plugin<P> };

declare module '../core/services.ts' {
  interface DevicePlugins extends FromTable {
    notification: Notification;
    /** A page as PDF: a file, or with the type "base64" its content. */
    pdf: Pdf;
    lscookies: PluginProxy & {
      setCookie(name: string, value: string, exdays?: number): void;
      getCookies(done?: (cookies: Record<string, unknown>) => void): void;
    };
  }
}

type ProxyClass = new (device: Device, plugin: string) => PluginProxy;

const classes = Object.entries(plugins).map(([plugin, { asks, tells }]): [string, ProxyClass] => {
  const Proxy = class extends PluginProxy {};
  const methods = Proxy.prototype as unknown as Record<string, unknown>;
  for (const [method, names] of Object.entries<readonly string[]>(tells)) {
    methods[method] = function (this: PluginProxy, ...args: unknown[]): void {
      send(this, method, { cnt: named(names, args) });
    };
  }
  for (const [method, names] of Object.entries<readonly string[]>(asks)) {
    methods[method] = function (this: PluginProxy, ...args: unknown[]): Waiting<unknown> {
      return ask(this, method, named(names, args), args[names.length] as Resumer<unknown> | undefined);
    };
    methods[`${method}CB`] = function (this: PluginProxy, answer?: DeviceAnswer): void {
      answered(this, method, answer ?? {});
    };
  }
  return [plugin, Proxy];
});

function ask(
  proxy: PluginProxy,
  method: string,
  cnt: object,
  done: Resumer<unknown> | undefined,
): Waiting<unknown> {
  proxy.cb = done;
  proxy.asked = method;
  const command = send(proxy, method, { cbId: proxy.device.gencb(done), cnt });
  return { [Symbol.iterator]: () => answerTo(proxy, command) };
}

/** Waits for an answer that no callback was given for: the request still lies in the session's queue and gets an id. */
function answerTo({ app, device }: PluginProxy, command: UiCommand): Generator<unknown, unknown, unknown> {
  if (!app.cmdCache.some(({ cmds }) => cmds.includes(command)))
    throw new Error(
      `Wait for the answer to ${command.id} where you call it: the request has left without an id`,
    );
  return wait<unknown>((resume) => void (command.cbId = device.gencb(resume)));
}

function answered(proxy: PluginProxy, method: string, answer: DeviceAnswer): void {
  const callback = takeCallback(proxy, method);
  if (answer.cbId) proxy.device.cb(answer);
  else callback?.(answer.result, answer.error);
}

/** Gives a session's device a proxy for every plugin, in place of any that it had. */
export function installPlugins(session: Session): void {
  const device = session.device as unknown as Device;
  for (const [plugin, Proxy] of classes) device[plugin] = new Proxy(device, plugin);
  device.initPlugins();
}
