import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { getFileNameLowLevel, openPromise, type Entry } from 'yauzl';
import { ZipFile } from 'yazl';
import { pathInside } from '../../../shared/files/paths.ts';
import { replaceFile } from './replace-file.ts';

export interface ZipSource {
  /** The name inside the archive. */
  name: string;
  path: string;
  isFolder: boolean;
}

export function writeZip(target: string, sources: ZipSource[]): Promise<void> {
  return replaceFile(target, async (beside) => {
    const zip = new ZipFile();
    const bytes = zip.outputStream as Readable;
    zip.on('error', (error: Error) => bytes.destroy(error));
    for (const { name, path: source, isFolder } of sources) {
      if (isFolder) zip.addEmptyDirectory(name);
      else zip.addFile(source, name);
    }
    zip.end();
    await pipeline(bytes, createWriteStream(beside));
  });
}

/** Extracts an archive; one with an entry that would leave the folder is refused before anything is written. */
export async function readZip(archive: string, folder: string): Promise<void> {
  await mkdir(folder, { recursive: true });
  const zip = await openPromise(archive, { lazyEntries: true, autoClose: false, decodeStrings: false });
  try {
    const entries: [target: string, entry: Entry][] = [];
    for await (const entry of zip.eachEntry()) entries.push([pathInside(folder, nameOf(entry)), entry]);
    for (const [target, entry] of entries) {
      if (target.endsWith('/')) {
        await mkdir(target, { recursive: true });
        continue;
      }
      await mkdir(path.dirname(target), { recursive: true });
      await replaceFile(target, async (beside) =>
        pipeline(await zip.openReadStreamPromise(entry), createWriteStream(beside)),
      );
    }
  } finally {
    zip.close();
  }
}

const nameOf = (entry: Entry): string =>
  getFileNameLowLevel(entry.generalPurposeBitFlag, entry.fileNameRaw, entry.extraFields, false);
