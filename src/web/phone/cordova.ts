import { ask, type DirectoryEntry, type FileEntry } from '../files/entries.ts';
import { escapedPath } from '../http/address.ts';
import type { NativeAnswer, NativeRequest, PhoneHost, Sound, UploadAnswer } from './host.ts';
import { adaptUrl } from './local-server.ts';
import { isIPhone } from './platform.ts';
import type { CommonServices } from './common-services.ts';
import type { PhoneServices } from './services.ts';

/**
 * The hybrid host's plugins, which put themselves on the page's globals at device-ready. Three are not in
 * `phone/package.json`:
 *
 * - cordova-plugin-secure-storage-echo keeps the token of a console account. A launcher with such a login adds it; without it
 *   the account's service has to do without the token at the next start.
 * - cordova-plugin-customurlscheme lets addresses open the launcher, and through it an app. The club has no use for them.
 * - cordova-plugin-app-preferences, behind the preferences, is refused by today's host.
 */

/** The global names that the plugins take; each is there from device-ready on, or not at all. */
interface Plugins {
  cordova?: {
    platformId: string;
    exec(ok: () => void, fail: Fail, plugin: string, action: string, values: unknown[]): void;
    file: Record<'dataDirectory' | 'cacheDirectory' | 'applicationDirectory', string>;
    plugin?: { http: NativeHttp };
    plugins?: { deviceName?: { get(ok: (name: string) => void, fail: (error: unknown) => void): void } };
  };
  device: { uuid: string; model: string; platform: string; version: string };
  plugins?: {
    appPreferences?: Preferences;
    insomnia?: Record<'keepAwake' | 'allowSleepAgain', () => void>;
  };
  resolveLocalFileSystemURL(
    url: string,
    ok: (entry: DirectoryEntry) => void,
    fail: (error: unknown) => void,
  ): void;
  CacheClear?: (ok: () => void, fail: (error: unknown) => void) => void;
  FileTransfer: new () => Transfer;
  Media: new (
    address: string,
    ended: () => void,
    failed: (error: unknown) => void,
    changed: (state: number) => void,
  ) => Media;
  SecureStorage?: new (ok: () => void, fail: Fail, name: string) => SecureStorage;
  StatusBar?: {
    show(): void;
    hide(): void;
    backgroundColorByHexString(color: string): void;
    overlaysWebView(status: boolean): void;
  };
  sqlitePlugin: {
    openDatabase(place: SqlPlace, ok: (database: SqlDatabase) => void, fail: Fail): void;
    deleteDatabase(place: SqlPlace, ok: () => void, fail: Fail): void;
  };
}
type Fail = (error: unknown) => void;

interface Transfer {
  onprogress?: (event: { loaded: number; total: number }) => void;
  abort(): void;
  download(
    from: string,
    to: string,
    ok: () => void,
    fail: (error: { code: number }) => void,
    trustAllHosts: boolean,
    options: { headers?: Record<string, string> | undefined },
  ): void;
  upload(
    from: string,
    to: string,
    ok: (answer: UploadAnswer) => void,
    fail: (error: { code: number }) => void,
    options: object,
    trustAllHosts: boolean,
  ): void;
}
type Media = Omit<Sound, 'duration' | 'position' | 'recordLevels'> & {
  startRecordWithCompression?(options: { SampleRate: number; NumberOfChannels: number }): void;
  getDuration(): number;
  getCurrentPosition(ok: (seconds: number) => void, fail: Fail): void;
  getCurrentAmplitude(ok: (levels: unknown) => void, fail: Fail): void;
};
interface Preferences {
  fetch(ok: (value: unknown) => void, fail: Fail, key: string): void;
  store(ok: () => void, fail: Fail, key: string, value: unknown): void;
  show(ok: () => void, fail: Fail): void;
}
interface SecureStorage {
  get(ok: (value: string) => void, fail: Fail, key: string): void;
  set(ok: () => void, fail: Fail, key: string, value: string): void;
  remove(ok: () => void, fail: Fail, key: string): void;
}
interface SqlPlace {
  name: string;
  location: 'default';
}
interface SqlDatabase {
  executeSql(
    sql: string,
    parameters: readonly unknown[],
    ok: (result: {
      rows: { length: number; item(i: number): Record<string, unknown> };
      rowsAffected: number;
      insertId?: number;
    }) => void,
    fail: (error: Error) => false,
  ): void;
  close(ok: () => void, fail: Fail): void;
}
interface NativeHttp {
  get(
    url: string,
    parameters: object,
    headers: object,
    ok: (answer: { status: number; data: string }) => void,
    fail: (answer: { status: number; error: string }) => void,
  ): void;
  sendRequest(
    url: string,
    request: NativeRequest,
    ok: (answer: NativeAnswer) => void,
    fail: (answer: Omit<NativeAnswer, 'data'> & { error: string }) => void,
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
export const nativeAddress = (entry: FileEntry | DirectoryEntry): string =>
  (entry as { nativeURL?: string }).nativeURL ?? entry.toURL();

/**
 * The iPhone's recorder takes whole addresses for files of its own temporary folder, and the player ends the launcher when
 * there is nothing yet at one. With the file plugin's own form both find the file.
 */
const soundFolder = (folder: DirectoryEntry): string =>
  isIPhone()
    ? (folder as DirectoryEntry & { toInternalURL(): string }).toInternalURL()
    : nativeAddress(folder);

export function openSound(
  address: string,
  onState: (state: number) => void,
  onError: (error: unknown) => void,
): Sound {
  const media = new plugins.Media(address, () => {}, onError, onState);
  return {
    play: (options) => media.play(options),
    pause: () => media.pause(),
    stop: () => media.stop(),
    release: () => media.release(),
    seekTo: (milliseconds) => media.seekTo(milliseconds),
    setVolume: (volume) => media.setVolume(volume),
    startRecord(sampleRate) {
      if (sampleRate && media.startRecordWithCompression)
        media.startRecordWithCompression({ SampleRate: sampleRate, NumberOfChannels: 1 });
      else media.startRecord();
    },
    pauseRecord: () => media.pauseRecord(),
    resumeRecord: () => media.resumeRecord(),
    stopRecord: () => media.stopRecord(),
    duration: () => media.getDuration(),
    position: () => new Promise((resolve, reject) => media.getCurrentPosition(resolve, reject)),
    recordLevels: () => new Promise((resolve, reject) => media.getCurrentAmplitude(resolve, reject)),
  };
}

const preferencesOf = (preferences: Preferences): NonNullable<PhoneHost['preferences']> => ({
  fetch: (key) => new Promise((resolve, reject) => preferences.fetch(resolve, reject, key)),
  store: (key, value) => new Promise((resolve, reject) => preferences.store(resolve, reject, key, value)),
  show: () => new Promise((resolve, reject) => preferences.show(resolve, reject)),
});

const timedOut = -4;

const ignore = (): void => {};

/** Of "#rrggbb", or "#rgb". */
function redGreenBlue(color: string): number[] {
  const digits = color.replace(/^#?(.)(.)(.)$/, '$1$1$2$2$3$3').slice(-6);
  return [0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16));
}

function keysIn(Storage: NonNullable<Plugins['SecureStorage']>): NonNullable<PhoneHost['keys']> {
  const open = (): Promise<SecureStorage> =>
    new Promise((resolve, reject) => {
      const storage = new Storage(() => resolve(storage), reject, 'launcher');
    });
  return {
    get: async (key) => {
      const storage = await open();
      return new Promise((resolve) => storage.get(resolve, () => resolve(undefined), key)); // a missing one is an error
    },
    set: async (key, value) => {
      const storage = await open();
      return new Promise((resolve, reject) => storage.set(resolve, reject, key, value));
    },
    remove: async (key) => {
      const storage = await open();
      return new Promise((resolve, reject) => storage.remove(resolve, reject, key));
    },
  };
}

const sqlPlace = (name: string): SqlPlace => ({ name, location: 'default' });

export const cordovaHost: Omit<PhoneHost, keyof CommonServices | keyof PhoneServices> = {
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
      const { dataDirectory, cacheDirectory, applicationDirectory } = plugins.cordova!.file;
      const addresses = {
        data: dataDirectory,
        cache: cacheDirectory,
        package: `${applicationDirectory}www/`,
      };
      return ask((ok, fail) => plugins.resolveLocalFileSystemURL(addresses[kind], ok, fail));
    },
    addressOf: (entry) =>
      adaptUrl(entry.toURL().replace(/\/?$/, entry.isFile ? '' : '/'), plugins.cordova!.file.dataDirectory),
  },
  http: {
    get: (url) =>
      new Promise((resolve, reject) =>
        plugins.cordova!.plugin!.http.get(url, {}, {}, resolve, ({ error }) => reject(new Error(error))),
      ),
    send: (url, request) =>
      new Promise((resolve, reject) =>
        plugins.cordova!.plugin!.http.sendRequest(url, request, resolve, ({ error, ...answer }) => {
          // Without an answer the status is the plugin's own.
          if (answer.status > 0) resolve({ ...answer, data: error });
          else reject(new Error(answer.status === timedOut ? 'timeout request error' : error));
        }),
      ),
  },
  get keys() {
    return plugins.SecureStorage && keysIn(plugins.SecureStorage);
  },
  media: {
    open: (folder, path, onState, onError) =>
      openSound(soundFolder(folder).replace(/\/?$/, '/') + escapedPath(path), onState, onError),
  },
  network: { type: () => onNavigator.connection?.type ?? 'unknown' },
  get preferences() {
    const preferences = plugins.plugins?.appPreferences;
    return preferences && preferencesOf(preferences);
  },
  sleep: {
    prevent: () => plugins.plugins?.insomnia?.keepAwake(),
    allow: () => plugins.plugins?.insomnia?.allowSleepAgain(),
  },
  sqlite: {
    async open(name) {
      const database = await new Promise<SqlDatabase>((resolve, reject) =>
        plugins.sqlitePlugin.openDatabase(sqlPlace(name), resolve, reject),
      );
      return {
        query: (sql, parameters) =>
          new Promise((resolve, reject) =>
            database.executeSql(
              sql,
              parameters,
              ({ rows, rowsAffected, insertId }) =>
                resolve({
                  rows: Array.from({ length: rows.length }, (_, i) => rows.item(i)),
                  affectedRows: rowsAffected,
                  insertId,
                }),
              (error) => {
                reject(error);
                return false;
              },
            ),
          ),
        close: () => new Promise((resolve, reject) => database.close(resolve, reject)),
      };
    },
    remove: (name) =>
      new Promise((resolve, reject) => plugins.sqlitePlugin.deleteDatabase(sqlPlace(name), resolve, reject)),
  },
  statusBar: {
    show: () => plugins.StatusBar?.show(),
    hide: () => plugins.StatusBar?.hide(),
    setBackgroundColor(color) {
      plugins.StatusBar?.backgroundColorByHexString(color);
      // From Android 15 on the host draws what lies behind the bar.
      const host = plugins.cordova!;
      if (host.platformId === 'android')
        host.exec(ignore, ignore, 'SystemBarPlugin', 'setStatusBarBackgroundColor', redGreenBlue(color));
    },
    overlaysWebView: (status) => plugins.StatusBar?.overlaysWebView(status),
  },
  transfer: {
    download: (url, to, onProgress, headers) =>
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
          { headers },
        );
      }),
    upload: (file, url, { field = 'file', fileName, type, params, headers }, onProgress) =>
      new Promise((resolve, reject) => {
        const transfer = new plugins.FileTransfer();
        transfer.onprogress = ({ loaded, total }) => onProgress?.(loaded, total);
        transfer.upload(
          nativeAddress(file),
          url,
          resolve,
          (error) => reject(transferError(error)),
          { fileKey: field, fileName, mimeType: type, params, headers },
          false,
        );
      }),
  },
};
