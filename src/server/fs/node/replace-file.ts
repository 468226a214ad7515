import { rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { generateUID36 } from '../../../shared/ids.ts';

/**
 * Gives a file new content. The work writes a file beside it, which takes the file's place when it is whole: a full disk
 * or a broken connection leaves the old content as it was.
 */
export async function replaceFile(target: string, write: (beside: string) => Promise<void>): Promise<void> {
  const beside = path.join(path.dirname(target), `.${generateUID36()}`);
  try {
    await write(beside);
    await rename(beside, target);
  } catch (error) {
    await rm(beside, { force: true });
    throw error;
  }
}
