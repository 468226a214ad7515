import { settled, type Waiting } from '../../shared/coroutine.ts';
import type { StorageKind } from '../../shared/files/contract.ts';
import { prepare } from '../../shared/waiting-methods.ts';
import { textOf } from '../core/session/popups.ts';
import { cloud } from './cloud.ts';
import type { PdfOptions, PushMessage, PushSettings, PushTarget, VapidKeys } from './cloud.ts';
import type { Device } from './device.ts';
import { named, PluginProxy, send, takeCallback, type DeviceAnswer } from './proxy.ts';

/**
 * The older form of the plugins' proxies, which every device has from the start. An app that installs the proxies of its
 * plugins keeps two of these, for the cookies and for the shell's apps. Here one request of a proxy can be pending, and its
 * caller gets the whole answer.
 */

type Methods = Record<string, (this: PluginProxy, ...args: any[]) => unknown>;

/** What a request carries, made of its arguments. */
type Content = (...args: any[]) => unknown;

const bare: Content = (value: unknown) => value;
const text: Content = (value: unknown) => String(value);
const empty: Content = () => ({});

/** Named arguments; the length tells where a callback stands behind them. */
const record = (...names: string[]): Content =>
  Object.defineProperty((...args: unknown[]) => named(names, args), 'length', { value: names.length });

/** A request without an answer. */
const tell = (id: string, content?: Content): Methods => ({
  [id](...args) {
    send(this, id, content ? { cnt: content(...args) } : {});
  },
});

/** Makes a request with an answer; while another one is pending, the caller hears that instead. */
function begin(proxy: PluginProxy, id: string, busy: string, done: PluginProxy['cb'], cnt?: unknown): void {
  if (proxy.cb) throw `error: ${busy}`;
  proxy.cb = done;
  proxy.asked = id;
  send(proxy, id, cnt === undefined ? {} : { cnt });
}

/** Ends the pending request, whatever its caller does with the answer. */
function end(proxy: PluginProxy, id: string, answer: unknown): void {
  if (proxy.asked !== id) return; // nobody waited for this one
  try {
    proxy.cb?.(answer);
  } finally {
    proxy.cb = undefined;
  }
}

const ask = (id: string, busy: string, content?: Content): Methods => ({
  [id](...args) {
    begin(this, id, busy, args[content?.length ?? 0] as PluginProxy['cb'], content?.(...args));
  },
  [`${id}CB`](answer) {
    end(this, id, answer);
  },
});

/** A request that goes on until it is ended; the device object can repeat it. */
const watch = (id: string, content: Content): Methods => ({
  [id](...args) {
    this.device.states[id] = { obj: this.id, id, args: args.slice(0, 1) };
    send(this, id, { cnt: content(...args) });
  },
  clearWatch() {
    delete this.device.states[id];
    send(this, 'clearWatch', {});
  },
});

/** Handlers that do nothing until the app sets its own. */
const hooks = (...events: string[]): Methods => Object.fromEntries(events.map((event) => [event, () => {}]));

interface PreUpload {
  err?: unknown;
  file: readonly { path: string; type?: StorageKind; publicUrl?: string }[];
}

/** The phone has stored a picture among the app's files. */
export function onPreUpload(this: PluginProxy, { err, file }: PreUpload): void {
  if (err) return;
  const { path, type, publicUrl } = file[0]!;
  const { onUpload } = this as PluginProxy & { onUpload?: (picture: unknown) => void };
  onUpload?.call(this, this.app.fs.file(path, type, publicUrl));
}

/** A picture that is lost on its way ends like its transfer. Who has taken none gets another answer, and needs no word. */
export function getPictureCB(this: PluginProxy, { error }: DeviceAnswer = {}): void {
  const { onTransfer } = this as PluginProxy & { onTransfer?: (transfer: unknown) => void };
  if (/_ERR$/.test(String(error))) onTransfer?.call(this, { error });
}

/** Nobody but a failure keeps a phone from showing its screen, and whoever has asked for that waits for its transfer. */
export function getScreenshotCB(this: PluginProxy, { error }: DeviceAnswer = {}): void {
  const { onTransfer } = this as PluginProxy & { onTransfer?: (transfer: unknown) => void };
  if (error) onTransfer?.call(this, { error });
}

/** The phone's dialogs show texts only. */
const shown = (value: unknown): unknown => (value == null ? value : textOf(value));
const shownAll = (list?: readonly unknown[]): unknown => list?.map(shown);

/** A dialog frees its proxy before the caller hears the answer, so that the next dialog may follow at once. */
const dialog = (id: string, ...names: string[]): Methods => ({
  [id](...args) {
    const texts = names.map((name, i) => (name === 'buttonLabels' ? shownAll : shown)(args[i] as never));
    begin(this, id, 'already notifying', args[names.length] as PluginProxy['cb'], named(names, texts));
  },
  [`${id}CB`]({ cbId, ...answer }: DeviceAnswer = {}) {
    const pending = takeCallback(this, id);
    const callback = cbId ? this.device.takeCallback(cbId) : pending;
    callback?.({ ...answer, cbId });
    this.app.sendCommands([{ id: 'closePopup' }]);
  },
});

const alert = dialog('alert', 'message', 'title', 'buttonName');

/** The answer to an alert, for the app's own proxy as well: it closes what the client still shows. */
export const alertCB = alert['alertCB']!;

/** Pushes are the cloud's work, wherever they are asked for. */
export const serverPush = {
  push(
    this: PushSettings,
    message: PushMessage,
    targets: PushTarget | readonly PushTarget[],
    done?: Outcome,
  ) {
    cloud.push(this, message, targets, done);
  },
  generateKeys: (mailTo?: string): VapidKeys | null => cloud.generateKeys(mailTo),
};
type Outcome = (outcome?: unknown) => void;

/** Pages printed to PDF by the cloud. */
export const serverPdf = {
  *fromData(this: PluginProxy, html: string, options?: PdfOptions): Waiting<unknown> {
    return yield* settled(cloud.printData(this.app, html, options ?? {}));
  },
  *fromURL(this: PluginProxy, url: string, options?: PdfOptions): Waiting<unknown> {
    return yield* settled(cloud.printURL(this.app, url, options ?? {}));
  },
};
prepare(serverPdf, ({ app }: PluginProxy) => app.id);

const appManager = (id: string, verb: string, ...names: string[]): Methods =>
  ask(id, `you can only ${verb} one app at a time`, record(...names));

type Form = new (device: Device) => PluginProxy;

function form(plugin: string, ...methods: object[]): Form {
  const OlderProxy = class extends PluginProxy {
    constructor(device: Device) {
      super(device, plugin);
    }
  };
  Object.assign(OlderProxy.prototype, ...methods);
  return OlderProxy;
}

/** The classes by their names. */
export const olderForms = {
  BarcodeScanner: form('barcodeScanner', ask('scan', 'already scanning')),
  Camera: form('camera', hooks('onUpload'), {
    getPicture(this: PluginProxy, options: { sid?: string } = {}) {
      options.sid = this.app.id;
      send(this, 'getPicture', { cnt: options });
    },
    onPreUpload,
  }),
  Vibration: form('vibration', tell('vibrate', bare)),
  Accelerometer: form(
    'accelerometer',
    ask('getCurrentAcceleration', 'already measuring acceleration'),
    watch('watchAcceleration', record('frequency')),
    hooks('onAcceleration'),
  ),
  Compass: form(
    'compass',
    ask('getCurrentHeading', 'already measuring heading'),
    watch('watchHeading', record('frequency')),
    hooks('onHeading'),
  ),
  Geolocation: form(
    'geolocation',
    ask('getCurrentPosition', 'already measuring location', bare),
    watch('watchPosition', bare),
    hooks('onPosition'),
  ),
  Notification: form(
    'notification',
    alert,
    dialog('confirm', 'message', 'title', 'buttonLabels'),
    dialog('prompt', 'message', 'title', 'buttonLabels', 'defaultText'),
    ask('hasPermission', 'already quering permission'),
    ask('register', 'already registering', record('senderID')),
    ...['beep', 'schedule', 'update', 'clear', 'cancel'].map((id) => tell(id, bare)),
    ...['clearAll', 'cancelAll'].map((id) => tell(id)),
    hooks('onClick', 'onTrigger'),
    serverPush,
  ),
  StatusBar: form('statusBar', tell('hide'), tell('show'), tell('setBackgroundColor', bare)),
  Contacts: form(
    'contacts',
    ask('pick', 'already picking contacts', empty),
    ask('find', 'already searching contacts', (filter: unknown, desired: unknown, fields: unknown) => ({
      filter,
      fields,
      desired,
    })),
    ask('read', 'already reading a contact', text),
    ask('create', 'already creating a contact', bare),
    ask('delete', 'already deleting a contact', text),
    ask('update', 'already updating a contact', (id: unknown, data: unknown) => ({ id: String(id), data })),
  ),
  Nfc: form(
    'nfc',
    tell('listen', record('type', 'options')),
    tell('unListen', record('type')),
    hooks('onTag'),
  ),
  LSCookies: form(
    'lscookies',
    tell('setCookie', record('name', 'value', 'exdays')),
    ask('getCookies', 'you are already reading the cookies'),
    {
      /** The caller gets all cookies of the session, those of the shell among them. */
      getCookiesCB(this: PluginProxy, { result }: DeviceAnswer<object> = {}) {
        end(this, 'getCookies', Object.assign(this.app.cookies, result));
      },
    },
  ),
  AppManager: form(
    'appmanager',
    ask('listApps', 'you are already listing the installed apps', empty),
    appManager('launchApp', 'launch', 'name', 'visible', 'fullscreen'),
    appManager('stopApp', 'stop', 'name', 'appToShow'),
    appManager('showApp', 'show', 'name', 'fullscreen'),
    appManager('hideApp', 'hide', 'name'),
    appManager('installApp', 'install', 'url', 'version', 'name'),
    appManager('uninstallApp', 'uninstall', 'name'),
    appManager('updateApp', 'install', 'url', 'name'),
  ),
  Keyboard: form(
    'keyboard',
    tell('show', empty),
    tell('hide', empty),
    tell('shrinkView', record('shrink')),
    tell('hideViewAccessoryBar', record('hide')),
    tell('disableScrollingInShrinkView', record('disable')),
  ),
  Pdf: form('pdf', serverPdf),
  Network: form('network', tell('getNetworkStatus')),
} satisfies Record<string, Form>;
