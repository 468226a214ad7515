import type { Directory } from '../fs/directory.ts';
import type { File } from '../fs/file.ts';
import { NodeDriver } from '../fs/node/node-driver.ts';

/**
 * The absolute path of a file or folder of the app, for programs and services that work with it on the server's disk.
 * Nothing when it may not be read there, or written.
 */
export function placeOf(object: File | Directory, use: 'read' | 'write'): string | undefined {
  const { fs } = object;
  return fs instanceof NodeDriver ? fs.checkPath(use === 'write', object) : undefined;
}

/** The same for callers that can't go on without it. */
export function needPlace(object: File | Directory, use: 'read' | 'write'): string {
  const place = placeOf(object, use);
  if (!place) throw new Error('Invalid path');
  return place;
}
