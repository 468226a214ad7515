import { unzipSync } from 'fflate';
import { lastSegment, staysInside } from '../../shared/files/paths.ts';
import { ask, makeFolderIn, writeFile, type DirectoryEntry, type FileEntry } from '../files/entries.ts';
import { archives } from './archives.ts';

/** Workers take longer to start than this takes. */
function read(archive: Uint8Array): Record<string, Uint8Array> {
  try {
    return unzipSync(archive, { filter: ({ name }) => staysInside(name.replaceAll('\\', '/')) });
  } catch (cause) {
    throw new Error('error unzipping app', { cause });
  }
}

/**
 * Unpacks an archive: the folders one after another, then all files side by side. What would lie outside the folder is left
 * out.
 */
async function unpack(archive: Uint8Array, into: DirectoryEntry): Promise<void> {
  const files = read(archive);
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
archives.unpack = unpack;
