import { isMissing } from '../../shared/files/contract.ts';
import {
  ask,
  bytesOf,
  makeFolderIn,
  type DirectoryEntry,
  type Entry,
  type FileEntry,
} from '../../web/files/entries.ts';
import { phone } from '../../web/phone/host.ts';

/** Files and folders of the launcher itself. Paths begin at the data folder. */

/** Opens a folder, and makes what is missing on the way. */
export const makeFolder = async (path: string): Promise<DirectoryEntry> =>
  makeFolderIn(await phone.files.root('data'), path);

/** A folder or file, if it is there. */
export function findFolder(
  path: string,
  within: 'data' | 'cache' = 'data',
): Promise<DirectoryEntry | undefined> {
  return found(
    phone.files
      .root(within)
      .then((root) => ask<DirectoryEntry>((ok, fail) => root.getDirectory(path, {}, ok, fail))),
  );
}
export const findFile = (folder: DirectoryEntry, path: string): Promise<FileEntry | undefined> =>
  found(ask<FileEntry>((ok, fail) => folder.getFile(path, {}, ok, fail)));

async function found<E extends Entry>(entry: Promise<E>): Promise<E | undefined> {
  try {
    return await entry;
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
}

export const newFile = (folder: DirectoryEntry, name: string): Promise<FileEntry> =>
  ask((ok, fail) => folder.getFile(name, { create: true }, ok, fail));

/** Removes a folder with all that it holds, if it is there. */
export async function removeFolder(path: string, within: 'data' | 'cache' = 'data'): Promise<void> {
  const folder = await findFolder(path, within);
  if (folder) await ask<void>((ok, fail) => folder.removeRecursively(ok, fail));
}

/** Gives a folder another place in one step. */
export async function moveFolder(
  folder: DirectoryEntry,
  parent: string,
  name: string,
): Promise<DirectoryEntry> {
  const target = await makeFolder(parent);
  return (await ask<Entry>((ok, fail) => folder.moveTo(target, name, ok, fail))) as DirectoryEntry;
}

export async function readText(file: FileEntry): Promise<string> {
  const content = await ask<Blob>((ok, fail) => file.file(ok, fail));
  return new TextDecoder().decode(await bytesOf(content));
}
