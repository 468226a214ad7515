import type { DirectoryEntry } from '../../web/files/entries.ts';
import { loadScript } from '../../web/load.ts';

/** Few apps unpack archives; what it takes is a script of its own, which puts itself in here. */
export const unzip: { unpack?: (archive: Uint8Array, into: DirectoryEntry) => Promise<void> } = {};

export async function unpack(archive: Uint8Array, into: DirectoryEntry): Promise<void> {
  if (!unzip.unpack) await loadScript('js/unzip.js');
  if (!unzip.unpack) throw new Error('The script for archives has not come');
  await unzip.unpack(archive, into);
}
