import { chmod, copyFile, readdir, rename, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { isForsaken, isUnfinished, unfinishedName } from '../../../shared/files/unfinished.ts';

/**
 * Gives a file new content. The work writes a file beside it, which takes the file's place when it is whole: a full disk
 * or a broken connection leaves the old content as it was.
 */
export async function replaceFile(target: string, write: (beside: string) => Promise<void>): Promise<void> {
  const beside = path.join(path.dirname(target), unfinishedName());
  try {
    await write(beside);
    await rename(beside, target);
  } catch (error) {
    await rm(beside, { force: true });
    throw error;
  }
}

export const replaceWithCopy = (target: string, source: string): Promise<void> =>
  replaceFile(target, async (beside) => {
    await copyFile(source, beside);
    await chmod(beside, (await stat(source)).mode | 0o200); // the copy of a read-only resource can be written
  });

/** Removes what processes that were killed have left below a folder. */
export async function removeForsaken(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const place = path.join(folder, entry.name);
    if (entry.isDirectory()) await removeForsaken(place);
    else if (isUnfinished(entry.name)) {
      const status = await stat(place).catch(() => undefined); // it may have taken its place by now
      if (status && isForsaken(status.mtime)) await rm(place, { force: true });
    }
  }
}
