import { utf8 } from '../../../shared/bytes.ts';
import { fileRef, isMissing, type FileRef } from '../../../shared/files/contract.ts';
import { replaceContent } from '../../../shared/files/transfer.ts';
import { generateUID36 } from '../../../shared/ids.ts';
import type { Directory } from '../../fs/directory.ts';
import type { Analytics } from './analytics.ts';
import { closedName, entriesIn, merge, nameOf } from './files.ts';
import { report } from './report.ts';

export interface SaveOptions {
  /** No later save adds to the file. */
  close?: boolean;
  /** Closed files leave at once. */
  send?: boolean;
  /** Goes on with further files until everything is written. */
  recursive?: boolean;
}

export const fileIn = (dir: Directory, name: string): FileRef => fileRef(dir.type, `${dir.path}/${name}`);

/** Writes what the session has collected. An entry leaves the memory when it is safely in a file. */
export async function saveCollected(
  analytics: Analytics,
  dir: Directory,
  options: SaveOptions,
): Promise<void> {
  try {
    let { close } = options;
    while (await saveFile(analytics, dir, { ...options, close })) close = true;
  } catch (error) {
    report('save', error);
  }
}

/** Writes one file; true when another has to follow. */
async function saveFile(analytics: Analytics, dir: Directory, options: SaveOptions): Promise<boolean> {
  const { storage } = dir.fs;
  const { sessionStats: collected, currentFileName } = analytics;
  const text = currentFileName && (await readIfThere(dir, nameOf(currentFileName)));
  // A file that somebody has closed meanwhile keeps its id for itself.
  const id = currentFileName && text !== undefined ? currentFileName : generateUID36();
  const file = fileIn(dir, nameOf(id));

  analytics.noteEnd();
  const merged = merge(text ? entriesIn(text) : undefined, collected); // one that can't be read is written anew
  if (!merged) return false;
  await replaceContent(storage, file, [utf8(JSON.stringify(merged.content))]);
  analytics.currentFileName = id;
  analytics.forget(merged.taken);

  if (!options.close && !merged.isFull) return false;
  await storage.renameObject(file, closedName(nameOf(id)));
  analytics.currentFileName = undefined;
  if (options.send) analytics.sendData();
  return merged.isFull && Boolean(options.recursive);
}

async function readIfThere(dir: Directory, name: string): Promise<string | undefined> {
  try {
    return await dir.fs.storage.readAll(fileIn(dir, name));
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
}
