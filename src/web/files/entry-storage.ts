import { unzipSync, zipSync } from 'fflate';
import type {
  DirectoryRef,
  FileOperations,
  FileRef,
  ListedEntry,
  StorageKind,
} from '../../shared/files/contract.ts';
import { isPlainName, lastSegment, pathInside } from '../../shared/files/paths.ts';
import { bytesToWrite, decodeText } from '../../shared/files/text.ts';
import { isStopped, readLines, stopLines } from '../../shared/files/transfer.ts';
import { isForsaken, isUnfinished, unfinishedName } from '../../shared/files/unfinished.ts';
import { Queue } from '../../shared/queue.ts';
import {
  ask,
  bytesOf,
  written,
  type DirectoryEntry,
  type Entry,
  type FileEntry,
  type FileWriter,
} from './entries.ts';

/** What differs between a page's own file system and a phone's. */
export interface EntryPlace {
  /** Opens the root folder of a type. It is asked once for each type, and again after a failure. */
  openRoot(type: StorageKind): Promise<DirectoryEntry>;
  getFilePublicUrl: FileOperations['getFilePublicUrl'];
  httpRequest: FileOperations['httpRequest'];
}

/** What a file keeps while it is open. */
interface OpenFile {
  /** It takes one write at a time, and not everybody waits for one before the next. */
  writer?: { to: FileWriter; queue: Queue };
  /** The content as it was when the file was opened. */
  reader?: { data: Blob; position: number };
}
const stateOf = (file: FileRef): OpenFile => file.handle as OpenFile;

export interface EntryStorage extends FileOperations {
  /** A file's entry; a missing file is an error. */
  entryOf(file: FileRef): Promise<FileEntry>;
  /** Gives a file new content, which takes the old one's place when it is whole. */
  store(file: FileRef, content: Blob): Promise<void>;
}

/** The operations on a file system of entries. Archives are packed and unpacked in memory. */
export function entryStorage(place: EntryPlace): EntryStorage {
  const roots = new Map<StorageKind, Promise<DirectoryEntry>>();
  const rootOf = (type: StorageKind): Promise<DirectoryEntry> => {
    let root = roots.get(type);
    if (!root) {
      root = place.openRoot(type);
      roots.set(type, root);
      root.then(
        (folder) => removeForsaken(folder).catch(() => {}), // the next start tries again
        () => roots.delete(type),
      );
    }
    return root;
  };

  const entryOf = async (file: FileRef, create = false): Promise<FileEntry> => {
    const root = await rootOf(file.type);
    return ask((ok, fail) => root.getFile(file.path, { create }, ok, fail));
  };
  const folderOf = async ({ type, path }: { type: StorageKind; path: string }, create = false) => {
    const root = await rootOf(type);
    if (!path || path === '/') return root;
    return ask<DirectoryEntry>((ok, fail) => root.getDirectory(path, { create }, ok, fail));
  };
  /** The folder that holds, or will hold, a file or folder. */
  const parentOf = ({ type, path }: FileRef | DirectoryRef, create = false): Promise<DirectoryEntry> =>
    folderOf({ type, path: path.slice(0, Math.max(path.lastIndexOf('/'), 0)) }, create);

  const contentOf = async (file: FileRef): Promise<Blob> => {
    const entry = await entryOf(file);
    return ask((ok, fail) => entry.file(ok, fail));
  };
  /** For archives, which take no empty file. */
  const filledContentOf = async (file: FileRef): Promise<Uint8Array> => {
    const content = await contentOf(file);
    if (!content.size) throw new Error('File EOF');
    return bytesOf(content);
  };

  const writerOf = async (entry: FileEntry): Promise<FileWriter> =>
    ask((ok, fail) => entry.createWriter(ok, fail));

  const store = async (file: FileRef, content: Blob): Promise<void> => {
    const parent = await parentOf(file);
    const beside = await ask<FileEntry>((ok, fail) =>
      parent.getFile(unfinishedName(), { create: true }, ok, fail),
    );
    try {
      const writer = await writerOf(beside);
      await written(writer, () => writer.write(content));
      await ask((ok, fail) => beside.moveTo(parent, lastSegment(file.path), ok, fail));
    } catch (error) {
      await ask<void>((ok, fail) => beside.remove(ok, fail)).catch(() => {}); // the first error counts
      throw error;
    }
  };

  const storage: EntryStorage = {
    ...place,
    entryOf,
    store,

    async createFile(file) {
      const writer = await writerOf(await entryOf(file, true));
      await written(writer, () => writer.truncate(0));
      writer.seek(0);
      stateOf(file).writer = { to: writer, queue: new Queue() };
    },
    async openFileForAppend(file) {
      const writer = await writerOf(await entryOf(file, true));
      writer.seek(writer.length);
      stateOf(file).writer = { to: writer, queue: new Queue() };
    },
    async openFile(file) {
      stateOf(file).reader = { data: await contentOf(file), position: 0 };
    },
    async close(file) {
      const { writer } = stateOf(file);
      delete stateOf(file).reader;
      delete stateOf(file).writer;
      await writer?.queue.run(() => {});
    },

    fileExists: (file) =>
      entryOf(file).then(
        () => true,
        () => false,
      ),
    async fileLength(file) {
      return (await contentOf(file)).size;
    },
    async fileDateTime(file) {
      const entry = await entryOf(file);
      const { modificationTime } = await ask<{ modificationTime: Date }>((ok, fail) =>
        entry.getMetadata(ok, fail),
      );
      return modificationTime;
    },
    async deleteFile(file) {
      const entry = await entryOf(file);
      await ask<void>((ok, fail) => entry.remove(ok, fail));
    },

    /** A line keeps its ending: a line feed, a carriage return, or both. */
    async readLine(file, onLine) {
      if (!stateOf(file).reader) throw new Error('File not opened');
      await readLines(storage, file, (line, isEnded) => {
        for (const part of (isEnded ? `${line}\n` : line).match(/[^\r]*\r\n?|[^\r]+/g) ?? []) {
          if (!isStopped(file)) onLine(part);
        }
      });
    },
    break: stopLines,

    async read(file, length, offset) {
      const { reader } = stateOf(file);
      if (!reader) throw new Error('file not open');
      const start = offset ?? reader.position;
      const end = length ? start + length : reader.data.size;
      const part = reader.data.slice(start, end);
      if (!part.size) throw new Error('File EOF');
      const bytes = await bytesOf(part);
      reader.position = end;
      return bytes;
    },
    async readAll(file) {
      return decodeText(await bytesOf(await contentOf(file)), file.encoding);
    },

    async write(file, data, offset, size, position) {
      const { writer } = stateOf(file);
      if (!writer) throw new Error('File not open for write');
      const content =
        data instanceof Blob ? data : new Blob([bytesToWrite(data, file.encoding, offset, size || null)]);
      await writer.queue.run(() => {
        if (position != null && position >= 0) writer.to.seek(position);
        return written(writer.to, () => writer.to.write(content));
      });
    },

    async copyFile(file, newFile) {
      const entry = await entryOf(file);
      const parent = await parentOf(newFile);
      const name = lastSegment(newFile.path);
      const isItself =
        file.type === newFile.type && entry.fullPath === `${parent.fullPath}/${name}`.replace('//', '/');
      if (!isItself) await ask((ok, fail) => entry.copyTo(parent, name, ok, fail));
    },
    async renameObject(object, newName) {
      if (!isPlainName(newName)) throw new Error('Invalid new path');
      const entry: Entry = object.kind === 'file' ? await entryOf(object) : await folderOf(object);
      const parent = await ask<DirectoryEntry>((ok, fail) => entry.getParent(ok, fail));
      await ask((ok, fail) => entry.moveTo(parent, newName, ok, fail));
    },

    async zipFile(file, zipFile) {
      await store(zipFile, new Blob([zipSync({ [file.path]: await filledContentOf(file) }) as BlobPart]));
    },
    async zipDirectory(directory, zipFile) {
      // With the folder itself in front, the archive unpacks where no folder is made for a file alone.
      const parts: Record<string, Uint8Array> = directory.path
        ? { [`${directory.path}/`]: new Uint8Array() }
        : {};
      for (const { path, type } of await storage.readDirectory(directory, Infinity)) {
        if (type === 'directory') parts[`${path}/`] = new Uint8Array();
        else parts[path] = await filledContentOf({ kind: 'file', type: directory.type, path, handle: {} });
      }
      await store(zipFile, new Blob([zipSync(parts) as BlobPart]));
    },
    async unzip(file, directory) {
      const parts = Object.entries(unzipSync(await filledContentOf(file)));
      const targets = parts.map(([name]) => pathInside(directory.path, name));
      await storage.mkDir(directory);
      for (const [i, [, content]] of parts.entries()) {
        const target = { type: directory.type, path: targets[i]! };
        if (target.path.endsWith('/')) await storage.mkDir({ ...target, kind: 'directory' });
        else await store({ ...target, kind: 'file', handle: {} }, new Blob([content as BlobPart]));
      }
    },

    async mkDir({ type, path }) {
      let folder = await rootOf(type);
      for (const name of path.split('/')) {
        if (!name || name === '.') continue;
        const above = folder;
        folder = await ask((ok, fail) => above.getDirectory(name, { create: true }, ok, fail));
      }
    },
    dirExists: (directory) =>
      folderOf(directory).then(
        () => true,
        () => false,
      ),
    async copyDir(directory, newDirectory) {
      const folder = await folderOf(directory);
      const parent = await parentOf(newDirectory, true);
      await ask((ok, fail) => folder.copyTo(parent, lastSegment(newDirectory.path), ok, fail));
    },
    async readDirectory(directory, depth) {
      const found: ListedEntry[] = [];
      let level = [await folderOf(directory)];
      for (let left = depth ?? 0; level.length && left >= 0; left--) {
        const entries = (await Promise.all(level.map(entriesIn))).flat();
        for (const { fullPath, isFile } of entries) {
          if (isUnfinished(lastSegment(fullPath))) continue;
          found.push({ path: fullPath.replace(/^\//, ''), type: isFile ? 'file' : 'directory' });
        }
        level = entries.filter((entry) => !entry.isFile) as DirectoryEntry[];
      }
      return found;
    },
    async removeDirRecursive(directory) {
      await rootOf(directory.type);
      const folder = await folderOf(directory).catch(() => undefined); // what is not there needs no removing
      if (!folder) return;
      await ask<void>((ok, fail) => folder.removeRecursively(ok, fail));
    },

    async put() {
      throw new Error('Method not supported');
    },
  };
  return storage;
}

async function removeForsaken(folder: DirectoryEntry): Promise<void> {
  for (const entry of await entriesIn(folder)) {
    if (!entry.isFile) await removeForsaken(entry as DirectoryEntry);
    else if (isUnfinished(lastSegment(entry.fullPath))) {
      const { modificationTime } = await ask<{ modificationTime: Date }>((ok, fail) =>
        entry.getMetadata(ok, fail),
      );
      if (isForsaken(modificationTime)) await ask<void>((ok, fail) => entry.remove(ok, fail));
    }
  }
}

/** A reader gives a large folder in parts. */
async function entriesIn(folder: DirectoryEntry): Promise<Entry[]> {
  const reader = folder.createReader();
  const found: Entry[] = [];
  for (;;) {
    const part = await ask<Entry[]>((ok, fail) => reader.readEntries(ok, fail));
    if (!part.length) return found;
    found.push(...part);
  }
}
