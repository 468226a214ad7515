import { ask, type DirectoryEntry, type FileEntry } from '../files/entries.ts';
import type { PhoneHost } from './host.ts';

/** The hybrid host's plugins, which put themselves on the page's globals at device-ready. */

/** The global names that the plugins take; each is there from device-ready on, or not at all. */
interface Plugins {
  cordova?: {
    file: { dataDirectory: string; cacheDirectory: string };
    plugin?: { http: NativeHttp };
    plugins?: { deviceName?: { get(ok: (name: string) => void, fail: (error: unknown) => void): void } };
  };
  device: { uuid: string; model: string; platform: string; version: string };
  plugins?: { insomnia?: Record<'keepAwake' | 'allowSleepAgain', () => void> };
  resolveLocalFileSystemURL(
    url: string,
    ok: (entry: DirectoryEntry) => void,
    fail: (error: unknown) => void,
  ): void;
  CacheClear?: (ok: () => void, fail: (error: unknown) => void) => void;
  FileTransfer: new () => Transfer;
  StatusBar?: { overlaysWebView(status: boolean): void };
  zip: { unzip(file: string, folder: string, done: (code: number) => void): void };
}
interface Transfer {
  onprogress?: (event: { loaded: number }) => void;
  abort(): void;
  download(
    from: string,
    to: string,
    ok: () => void,
    fail: (error: { code: number }) => void,
    trustAllHosts: boolean,
  ): void;
}
interface NativeHttp {
  get(
    url: string,
    parameters: object,
    headers: object,
    ok: (answer: { status: number; data: string }) => void,
    fail: (answer: { status: number; error: string }) => void,
  ): void;
}
interface Dialogs {
  alert(message: string, done: () => void, title?: string, button?: string): void;
  confirm(message: string, done: (button: number) => void, title?: string, buttons?: string[]): void;
  prompt(
    message: string,
    done: (answer: { buttonIndex: number; input1: string }) => void,
    title?: string,
    buttons?: string[],
    text?: string,
  ): void;
  beep(times: number): void;
}

const plugins = globalThis as unknown as Plugins;
const onNavigator = navigator as unknown as {
  app?: { exitApp?: () => void };
  connection?: { type?: string };
  notification: Dialogs;
};

const transferErrors = [
  'FILE_NOT_FOUND_ERR',
  'INVALID_URL_ERR',
  'CONNECTION_ERR',
  'ABORT_ERR',
  'NOT_MODIFIED_ERR',
];
export const transferError = ({ code }: { code: number }): Error =>
  new Error(transferErrors[code - 1] ?? String(code));

/** Plugins outside the page know files by their address on the phone, not by that for pages. */
const nativeAddress = (entry: FileEntry | DirectoryEntry): string =>
  (entry as { nativeURL?: string }).nativeURL ?? entry.toURL();

export const cordovaHost: PhoneHost = {
  isPresent: () => plugins.cordova !== undefined,
  get exit() {
    const { app } = onNavigator;
    return app?.exitApp && (() => app.exitApp!());
  },

  battery: {
    watch(report) {
      window.addEventListener('batterystatus', (event) =>
        report(event as unknown as { level: number; isPlugged: boolean }),
      );
    },
  },
  cache: {
    clear: () =>
      new Promise((resolve, reject) => {
        if (plugins.CacheClear) plugins.CacheClear(resolve, reject);
        else resolve();
      }),
  },
  device: {
    read: () => plugins.device,
    name: () =>
      new Promise((resolve, reject) => {
        const names = plugins.cordova?.plugins?.deviceName;
        if (names) names.get(resolve, reject);
        else resolve(plugins.device.model);
      }),
  },
  dialogs: {
    alert: (message, title, button) =>
      new Promise((resolve) => onNavigator.notification.alert(message, resolve, title, button)),
    confirm: (message, title, buttons) =>
      new Promise((resolve) => onNavigator.notification.confirm(message, resolve, title, buttons)),
    prompt: (message, title, buttons, text) =>
      new Promise((resolve) => onNavigator.notification.prompt(message, resolve, title, buttons, text)),
    beep: (times) => onNavigator.notification.beep(times),
  },
  files: {
    root(kind) {
      const { dataDirectory, cacheDirectory } = plugins.cordova!.file;
      const address = kind === 'data' ? dataDirectory : cacheDirectory;
      return ask((ok, fail) => plugins.resolveLocalFileSystemURL(address, ok, fail));
    },
    addressOf: (entry) => entry.toURL().replace(/\/?$/, entry.isFile ? '' : '/'),
  },
  http: {
    get: (url) =>
      new Promise((resolve, reject) =>
        plugins.cordova!.plugin!.http.get(url, {}, {}, resolve, ({ error }) => reject(new Error(error))),
      ),
  },
  network: { type: () => onNavigator.connection?.type ?? 'unknown' },
  sleep: {
    prevent: () => plugins.plugins?.insomnia?.keepAwake(),
    allow: () => plugins.plugins?.insomnia?.allowSleepAgain(),
  },
  statusBar: { overlaysWebView: (status) => plugins.StatusBar?.overlaysWebView(status) },
  transfer: {
    download: (url, to, onProgress) =>
      new Promise((resolve, reject) => {
        const transfer = new plugins.FileTransfer();
        transfer.onprogress = ({ loaded }) => {
          if (onProgress?.(loaded) === false) transfer.abort();
        };
        transfer.download(
          url,
          nativeAddress(to),
          () => resolve(),
          (error) => reject(transferError(error)),
          false,
        );
      }),
  },
  zip: {
    unzip: (file, folder) =>
      new Promise((resolve, reject) =>
        plugins.zip.unzip(nativeAddress(file), nativeAddress(folder), (code) =>
          code === 0 ? resolve() : reject(new Error('error unzipping app')),
        ),
      ),
  },
};
