import type { FileOperations, StorageKind } from '../../shared/files/contract.ts';
import { browserRequest } from '../http/request.ts';
import { ask, type DirectoryEntry } from './entries.ts';
import { entryStorage } from './entry-storage.ts';
import { pageOperations } from './page-operations.ts';
import { openPrivateRoot } from './private-system.ts';

/** What browsers call their file system for pages; the page's types leave it out. */
interface SandboxHost {
  webkitRequestFileSystem?(
    kind: 0 | 1,
    size: number,
    ok: (system: { root: DirectoryEntry }) => void,
    fail: (error: unknown) => void,
  ): void;
}
interface Quota {
  requestQuota(size: number, ok: (granted: number) => void, fail: (error: unknown) => void): void;
}

const folderOf = (type: StorageKind): string => (type === 'temp' ? 'temporary' : 'persistent');

const wantedBytes = 50 * 1024 * 1024;

/** A page's own files: those of the type "temp" in its temporary file system, all others in the lasting one. */
export function sandboxStorage(): FileOperations {
  const storage = entryStorage(openRoot);
  return {
    ...storage,
    ...pageOperations(storage),
    getFilePublicUrl: ({ type, path }) => `filesystem:${location.origin}/${folderOf(type)}/${path}`,
    httpRequest: (url, method, options) => browserRequest(url, method, options, storage),
  };
}

export async function openRoot(type: StorageKind): Promise<DirectoryEntry> {
  const host = globalThis as SandboxHost;
  const isTemp = type === 'temp';
  if (!host.webkitRequestFileSystem) return openPrivateRoot(folderOf(type));
  const quotas = navigator as unknown as Record<'webkitTemporaryStorage' | 'webkitPersistentStorage', Quota>;
  const quota = quotas[isTemp ? 'webkitTemporaryStorage' : 'webkitPersistentStorage'];
  // Without this the browser may clear the files when space runs short. It may say no: they are kept all the same.
  if (!isTemp) await (navigator.storage as StorageManager | undefined)?.persist().catch(() => false);
  const granted = await ask<number>((ok, fail) => quota.requestQuota(wantedBytes, ok, fail));
  const system = await ask<{ root: DirectoryEntry }>((ok, fail) =>
    host.webkitRequestFileSystem!(isTemp ? 0 : 1, granted, ok, fail),
  );
  return system.root;
}
