import { lastSegment } from '../../shared/files/paths.ts';
import { ask, makeFolderIn, replaceFile, type DirectoryEntry, type FileEntry } from '../files/entries.ts';
import { phone } from './host.ts';

/**
 * The files that an app may keep on the phone. They lie in a folder of its own, and whatever takes a path from an app finds
 * its file here: no path leads to the files of others.
 */

const refused = (): Error => new Error('SECURITY_ERR');

/** A path without detours, seen from the app's folder; the folder itself is the empty path. */
export function ownPath(path: string): string {
  if (typeof path !== 'string' || path.includes('\0')) throw refused();
  const names: string[] = [];
  for (const name of path.replaceAll('\\', '/').split('/')) {
    if (name === '..') {
      if (names.pop() === undefined) throw refused();
    } else if (name && name !== '.') names.push(name);
  }
  return names.join('/');
}

/** The app's own folder, which is made when it is missing. */
export async function appFolder(app: string, kind: 'data' | 'cache' = 'data'): Promise<DirectoryEntry> {
  return makeFolderIn(await phone.files.root(kind), `fs/${app}`);
}

/** One of the app's files; a missing one is an error. */
export async function appFile(app: string, path: string): Promise<FileEntry> {
  const own = ownPath(path);
  const folder = await appFolder(app);
  return ask((ok, fail) => folder.getFile(own, {}, ok, fail));
}

/** Lets somebody fill one of the app's files. The old one stays until the new one is whole; its folder must be there. */
export async function replaceAppFile(
  app: string,
  path: string,
  fill: (beside: FileEntry) => Promise<unknown>,
): Promise<FileEntry> {
  const own = ownPath(path);
  const name = lastSegment(own);
  const parent = own.slice(0, -name.length - 1);
  let folder = await appFolder(app);
  if (parent) folder = await ask((ok, fail) => folder.getDirectory(parent, {}, ok, fail));
  return replaceFile(folder, name, fill);
}
