import { unzipSync, zipSync } from 'fflate';
import { fileRef, type FileOperations, type FileRef } from '../../shared/files/contract.ts';
import { pathInside } from '../../shared/files/paths.ts';
import { isStopped, readLines, stopLines } from '../../shared/files/transfer.ts';
import { ask, bytesOf } from './entries.ts';
import { isOpen, type EntryStorage } from './entry-storage.ts';

export type PageOperations = Pick<
  FileOperations,
  'break' | 'put' | 'readLine' | 'unzip' | 'zipDirectory' | 'zipFile'
>;

/** What a page's own file system does and a phone's does not. Archives are packed and unpacked in memory. */
export function pageOperations(storage: EntryStorage): PageOperations {
  /** Archives take no empty file. */
  const contentOf = async (file: FileRef): Promise<Uint8Array> => {
    const entry = await storage.entryOf(file);
    const content = await ask<Blob>((ok, fail) => entry.file(ok, fail));
    if (!content.size) throw new Error('File EOF');
    return bytesOf(content);
  };

  return {
    /** A line keeps its ending: a line feed, a carriage return, or both. */
    async readLine(file, onLine) {
      if (!isOpen(file)) throw new Error('File not opened');
      await readLines(storage, file, (line, isEnded) => {
        for (const part of (isEnded ? `${line}\n` : line).match(/[^\r]*\r\n?|[^\r]+/g) ?? []) {
          if (!isStopped(file)) onLine(part);
        }
      });
    },
    break: stopLines,

    async zipFile(file, zipFile) {
      await storage.store(zipFile, new Blob([zipSync({ [file.path]: await contentOf(file) }) as BlobPart]));
    },
    async zipDirectory(directory, zipFile) {
      // With the folder itself in front, the archive unpacks where no folder is made for a file alone.
      const parts: Record<string, Uint8Array> = directory.path
        ? { [`${directory.path}/`]: new Uint8Array() }
        : {};
      for (const { path, type } of await storage.readDirectory(directory, Infinity)) {
        if (type === 'directory') parts[`${path}/`] = new Uint8Array();
        else parts[path] = await contentOf(fileRef(directory.type, path));
      }
      await storage.store(zipFile, new Blob([zipSync(parts) as BlobPart]));
    },
    async unzip(file, directory) {
      const parts = Object.entries(unzipSync(await contentOf(file)));
      const targets = parts.map(([name]) => pathInside(directory.path, name));
      await storage.mkDir(directory);
      for (const [i, [, content]] of parts.entries()) {
        const target = fileRef(directory.type, targets[i]!);
        if (target.path.endsWith('/')) await storage.mkDir({ ...target, kind: 'directory' });
        else await storage.store(target, new Blob([content as BlobPart]));
      }
    },

    async put() {
      throw new Error('Method not supported');
    },
  };
}
