import { ask, writeFile, type DirectoryEntry, type FileEntry } from '../files/entries.ts';
import { openRoot } from '../files/sandbox.ts';
import { escapedPath } from '../http/address.ts';
import { cordovaHost, openSound, transferError } from './cordova.ts';
import { cordovaCommon, takePicture } from './cordova-common.ts';
import { lend, type PhoneHost } from './host.ts';
import type { CameraOptions } from './common-services.ts';

/**
 * What the hybrid host lacks in a browser. It is loaded behind the launcher's own script, in browsers alone, and takes the
 * place of members that don't work there.
 */

const openKind = (kind: 'data' | 'cache'): Promise<DirectoryEntry> =>
  openRoot(kind === 'data' ? 'permanent' : 'temp');

/** A folder of the launcher's own files. A server has them: a page can fetch each, but neither list nor change them. */
function packaged(folder: string): DirectoryEntry {
  const entry: Partial<DirectoryEntry> = {
    getDirectory: (path, _, ok) => ok(packaged(`${folder}/${path}`)),
    getFile(path, { create }, ok, fail) {
      if (create) fail(new Error('NO_MODIFICATION_ALLOWED_ERR'));
      else fetched(location.origin + escapedPath(`${folder}/${path}`)).then(ok, fail);
    },
  };
  return entry as DirectoryEntry;
}

async function fetched(address: string): Promise<FileEntry> {
  const response = await fetch(address);
  if (!response.ok) throw new Error('NOT_FOUND_ERR');
  const content = await response.blob();
  const entry: Partial<FileEntry> = { isFile: true, toURL: () => address, file: (ok) => ok(content) };
  return entry as FileEntry;
}

/** Whoever gets a folder may want to load something from it. */
async function rootOf(kind: 'data' | 'cache' | 'package'): Promise<DirectoryEntry> {
  if (kind === 'package') return packaged('');
  await isServing;
  return openKind(kind);
}

/** Pages can't load files of this kind by themselves: a service worker answers below this address, and asks here. */
const served = '/local-filesystem/';
const folders = { persistent: 'data', temporary: 'cache' } as const;

async function readServed(path: string): Promise<Blob | undefined> {
  const [folder, ...names] = path.split('/');
  try {
    const root = await openKind(folders[folder as keyof typeof folders]);
    const entry = await ask<FileEntry>((ok, fail) => root.getFile(names.join('/'), {}, ok, fail));
    return await ask<Blob>((ok, fail) => entry.file(ok, fail));
  } catch {
    return undefined;
  }
}

const isServing = keepServing();

async function keepServing(): Promise<void> {
  const { serviceWorker } = navigator;
  serviceWorker.addEventListener('message', ({ data, ports }) => {
    const { read } = data as { read: string };
    void readServed(read).then((content) => ports[0]!.postMessage(content));
  });
  serviceWorker.startMessages();
  const isNew = !serviceWorker.controller;
  const takenOver = new Promise((done) => serviceWorker.addEventListener('controllerchange', done));
  await serviceWorker.register('/worker.js');
  if (isNew) await takenOver;
  else void takenOver.then(() => location.reload()); // another launcher has been built, and its files are there
}

function deviceId(): string {
  const key = 'browser-device-id';
  const id = localStorage.getItem(key) ?? crypto.randomUUID();
  localStorage.setItem(key, id);
  return id;
}

const addressOf: PhoneHost['files']['addressOf'] = (entry) => {
  const url = entry.toURL(); // filesystem:<origin>/persistent/...
  if (!url.startsWith('filesystem:')) return url;
  const path = url.slice(url.indexOf(location.origin) + location.origin.length + 1);
  return location.origin + served + path.replace(/\/?$/, entry.isFile ? '' : '/');
};

const [invalidUrl, connectionError] = [{ code: 2 }, { code: 3 }];

/** Gives only answers of the 2xx kind, as the phone's own transfers do. */
async function transfer(url: string, request: RequestInit): Promise<Response> {
  const response = await fetch(url, request).catch(() => {
    throw transferError(connectionError);
  });
  if (!response.ok) throw transferError(response.status === 404 ? invalidUrl : connectionError);
  return response;
}

/** What this computer's camera sees: the plugin would draw it in any other size, too, but distorted. */
async function cameraSize(): Promise<CameraOptions> {
  const stream = await navigator.mediaDevices.getUserMedia({ video: true });
  const [track] = stream.getVideoTracks();
  const { width: targetWidth = 640, height: targetHeight = 480 } = track!.getSettings();
  track!.stop();
  return { targetWidth, targetHeight };
}

/** Phones give pictures of this kind, and no larger than they were asked for. */
async function toJpeg(picture: Blob, options: CameraOptions): Promise<Blob> {
  const drawn = await createImageBitmap(picture);
  const { targetWidth = drawn.width, targetHeight = drawn.height, quality = 50 } = options;
  const scale = Math.min(1, targetWidth / drawn.width, targetHeight / drawn.height);
  const canvas = new OffscreenCanvas(Math.round(drawn.width * scale), Math.round(drawn.height * scale));
  canvas.getContext('2d')!.drawImage(drawn, 0, 0, canvas.width, canvas.height);
  return canvas.convertToBlob({ type: 'image/jpeg', quality: quality / 100 });
}

lend({
  exit: undefined,
  camera: {
    ...cordovaCommon.camera,
    async getPicture(options) {
      const isNew = !options.sourceType || options.sourceType === 'camera';
      const address = await takePicture({ ...options, ...(isNew && (await cameraSize())) });
      const picture = await toJpeg(await (await fetch(address)).blob(), options);
      const folder = await rootOf('cache');
      const name = `${crypto.randomUUID()}.jpg`;
      const file = await ask<FileEntry>((ok, fail) => folder.getFile(name, { create: true }, ok, fail));
      await writeFile(file, picture);
      return file;
    },
  },
  device: {
    read: () => ({ uuid: deviceId(), model: 'Browser', platform: 'Android', version: '14' }),
    name: async () => 'Browser',
  },
  files: {
    root: rootOf,
    addressOf,
  },
  http: { ...cordovaHost.http, send: undefined }, // the plugin would ask as a page does
  media: {
    open: (folder, path, onState, onError) =>
      openSound(addressOf(folder) + escapedPath(path), onState, onError),
  },
  notifications: undefined,
  push: undefined, // the plugin's would take the place of the service worker above
  network: { type: () => (navigator.onLine ? 'wifi' : 'none') },
  transfer: {
    async download(url, to, onProgress, headers) {
      const content = await (await transfer(url, headers ? { headers } : {})).blob();
      onProgress?.(content.size);
      await writeFile(to, content);
    },
    async upload(file, url, { field = 'file', fileName, type, params, headers }) {
      const content = await ask<Blob>((ok, fail) => file.file(ok, fail));
      const body = new FormData();
      for (const [name, value] of Object.entries(params ?? {})) body.append(name, value);
      body.append(field, content.slice(0, content.size, type), fileName);
      const response = await transfer(url, { method: 'POST', body, ...(headers && { headers }) });
      return {
        bytesSent: content.size,
        responseCode: response.status,
        response: await response.text(),
        headers: Object.fromEntries(response.headers),
      };
    },
  },
});
