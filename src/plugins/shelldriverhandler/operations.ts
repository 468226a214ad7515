import type { HostedApp } from '../../shared/bridge/phone.ts';
import type {
  FileOperations,
  FileRef,
  HttpRequestOptions,
  StorageKind,
  UrlRef,
} from '../../shared/files/contract.ts';
import { besidePath, isPlainName } from '../../shared/files/paths.ts';
import { utf8 } from '../../shared/bytes.ts';
import { ask, type DirectoryEntry } from '../../web/files/entries.ts';
import { entryStorage } from '../../web/files/entry-storage.ts';
import type { PageOperations } from '../../web/files/page-operations.ts';
import { appFolder, ownPath } from '../../web/phone/app-files.ts';
import { unpackFile } from '../../web/phone/archives.ts';
import { phone } from '../../web/phone/host.ts';
import { phoneRequest } from './requests.ts';

export type PhoneOperations = Omit<FileOperations, 'readSync' | Exclude<keyof PageOperations, 'unzip'>>;

const resources = '../resources';

/** Where a path of an app leads: to its package's resources, or into one of its two folders. */
export function placeOf(type: StorageKind, path: string): { type: StorageKind; path: string } {
  if (type === 'resource' && `${path}/`.startsWith(`${resources}/`)) {
    return { type, path: ownPath(path.slice(resources.length)) };
  }
  return { type: type === 'temp' ? 'temp' : 'permanent', path: ownPath(path) };
}

async function rootOf(app: HostedApp, type: StorageKind): Promise<DirectoryEntry> {
  if (type !== 'resource') return appFolder(app.name, type === 'temp' ? 'cache' : 'data');
  const home = await phone.files.root(app.isShipped ? 'package' : 'data');
  return ask((ok, fail) => home.getDirectory(`apps/${app.name}/resources`, {}, ok, fail));
}

/** What an app can do with its files on the phone. */
export function operationsOf(app: HostedApp): PhoneOperations {
  const storage = entryStorage((type) => rootOf(app, type));
  return {
    ...storage,
    async getFilePublicUrl(file) {
      return phone.files.addressOf(await storage.entryOf(file));
    },
    async openFileForAppend(file) {
      await storage.entryOf(file);
      await storage.openFileForAppend(file);
    },
    write: (file, data, ...place) =>
      storage.write(file, typeof data === 'string' ? utf8(data) : data, ...place),
    async renameObject(object, newName) {
      // The app's own folder would take the place of another app's.
      if (!isPlainName(newName) || !object.path) throw new Error('SECURITY_ERR');
      await storage.renameObject(object, newName);
      object.path = besidePath(object.path, newName);
    },
    async unzip(file, directory) {
      const entry = await storage.entryOf(file);
      await storage.mkDir(directory);
      const folder = await storage.folderOf(directory);
      await unpackFile(entry, folder).catch((cause: unknown) => {
        throw new Error('unknown error', { cause });
      });
    },
    async readDirectory(directory, depth) {
      const found = await storage.readDirectory(directory, depth);
      if (directory.type !== 'resource') return found;
      return found.map((entry) => ({ ...entry, path: `${resources}/${entry.path}` }));
    },
    async removeDirRecursive(directory) {
      await storage.removeDirRecursive(directory);
      if (!directory.path) await rootOf(app, directory.type); // the next file needs it
    },
    httpRequest: (url: UrlRef, method: string, options?: HttpRequestOptions) =>
      phoneRequest(app, storage, url, method, options),
  };
}

/** The files that an operation works on. */
export const filesIn = (args: readonly unknown[]): FileRef[] =>
  args
    .flatMap((value) => [value, (value as HttpRequestOptions | undefined | null)?._file])
    .filter((value): value is FileRef => (value as FileRef | undefined | null)?.kind === 'file');
