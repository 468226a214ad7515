import { unzipSync, type UnzipFileFilter, type Unzipped } from 'fflate';
import { lastSegment, staysInside } from '../../shared/files/paths.ts';
import { ask, makeFolderIn, writeFile, type DirectoryEntry, type FileEntry } from '../files/entries.ts';
import { archives } from './archives.ts';

/** How many bytes are unpacked at a time, as far as files are smaller: apps go on meanwhile, in the same page. */
const portion = 250_000;

/** Reads the files that pass. Workers would take longer to start than this takes. */
function read(archive: Uint8Array, passes: UnzipFileFilter): Unzipped {
  try {
    return unzipSync(archive, { filter: passes });
  } catch (cause) {
    throw new Error('error unzipping app', { cause });
  }
}

/** The names of an archive's files, in portions. What would lie outside the folder is left out. */
function portionsOf(archive: Uint8Array): Set<string>[] {
  const portions: Set<string>[] = [];
  let room = -1;
  read(archive, ({ name, originalSize }) => {
    if (!staysInside(name.replaceAll('\\', '/'))) return false;
    room -= originalSize;
    if (room < 0) {
      portions.push(new Set());
      room = portion - originalSize;
    }
    portions.at(-1)!.add(name);
    return false;
  });
  return portions;
}

/** Unpacks an archive: the folders one after another, and the files of a portion side by side. */
async function unpack(archive: Uint8Array, into: DirectoryEntry): Promise<void> {
  const known = new Map<string, Promise<DirectoryEntry>>([['', Promise.resolve(into)]]);
  const folderOf = (path: string): Promise<DirectoryEntry> => {
    let folder = known.get(path);
    if (!folder) {
      const above = folderOf(path.slice(0, Math.max(path.lastIndexOf('/'), 0)));
      folder = above.then((parent) => makeFolderIn(parent, lastSegment(path)));
      known.set(path, folder);
    }
    return folder;
  };
  for (const names of portionsOf(archive)) {
    const files = read(archive, ({ name }) => names.has(name));
    await Promise.all(
      Object.entries(files).map(async ([name, content]) => {
        const folder = await folderOf(name.slice(0, Math.max(name.lastIndexOf('/'), 0)));
        if (name.endsWith('/')) return;
        const file = await ask<FileEntry>((ok, fail) =>
          folder.getFile(lastSegment(name), { create: true }, ok, fail),
        );
        await writeFile(file, new Blob([content as BlobPart]));
      }),
    );
  }
}
archives.unpack = unpack;
