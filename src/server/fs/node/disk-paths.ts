import path from 'node:path';
import type { StorageKind } from '../../../shared/files/contract.ts';

/** The folder of each kind below the app's root. Those of three kinds lie inside the permanent one. */
export const typeMap = {
  private: 'files/private',
  blob: 'files/blobs',
  temp: 'files/temp',
  permanent: 'files',
  resource: 'resources',
} as const satisfies Record<StorageKind, string>;

/** A file or folder as the check takes it: callers may name one with a record of their own. */
export interface PathHolder {
  path: string;
  type?: StorageKind;
}

/**
 * The absolute path of a file or folder, or nothing when it is refused: resources are never written, and no path leaves
 * the folder of its kind, except that reading may reach the resources. A resource keeps only the last part of a path that
 * leads through the resources folder, and so does the object.
 */
export function checkPath(
  appRoot: string,
  write: boolean,
  object: PathHolder,
  forcedType?: StorageKind,
): string | undefined {
  const type = forcedType ?? object.type ?? 'permanent';
  if (!Object.hasOwn(typeMap, type)) return undefined;
  if (type === 'resource') {
    if (write) return undefined;
    if (object.path.includes('resources/')) object.path = object.path.slice(object.path.lastIndexOf('/') + 1);
  }
  const wanted = object.path ?? '';
  if (wanted.includes('\0')) return undefined;

  const home = path.posix.join(appRoot, typeMap[type]);
  const full = path.posix.join(home, wanted.replaceAll('\\', '/')).replace(/(?<=.)\/$/, '');
  const isBelow = (folder: string): boolean => full === folder || full.startsWith(`${folder}/`);
  // An object without a kind reaches the permanent files only, not the other kinds' folders among them.
  if (
    !forcedType &&
    !object.type &&
    [typeMap.private, typeMap.blob, typeMap.temp].some((folder) => isBelow(path.posix.join(appRoot, folder)))
  )
    return undefined;
  return isBelow(home) || (!write && isBelow(path.posix.join(appRoot, typeMap.resource))) ? full : undefined;
}
