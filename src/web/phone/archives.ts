import { ask, bytesOf, type DirectoryEntry, type FileEntry } from '../files/entries.ts';
import { loadScript } from '../load.ts';

/** Archives come seldom; what unpacks them is a script of its own, which puts itself in here. */
export const archives: { unpack?: (archive: Uint8Array, into: DirectoryEntry) => Promise<void> } = {};

/** Unpacks an archive. Not with a plugin of the phone: it would write wherever the names in the archive lead. */
export async function unpackFile(file: FileEntry, into: DirectoryEntry): Promise<void> {
  const content = await bytesOf(await ask<Blob>((ok, fail) => file.file(ok, fail)));
  if (!archives.unpack) await loadScript('js/unpack.js');
  if (!archives.unpack) throw new Error('The script for archives has not come');
  await archives.unpack(content, into);
}
