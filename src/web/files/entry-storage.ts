/*
 * Carries out file operations on a file system of entries that answers by callbacks. A call turns
 * its type into a root folder, which is opened once and shared, finds the entry from there by its
 * path, and awaits the callbacks through ask. Opening a file leaves a writer or a snapshot of the
 * content in the handle of its FileRef, where read, write and close look for it, so opening must
 * come first. New content stored whole goes through an unfinished neighbour, and forsaken ones are
 * cleared when a root opens.
 */
import type {
  DirectoryRef,
  FileOperations,
  FileRef,
  ListedEntry,
  StorageKind,
} from '../../shared/files/contract.ts';
import { isPlainName, lastSegment } from '../../shared/files/paths.ts';
import { bytesToWrite, decodeText } from '../../shared/files/text.ts';
import { isForsaken, isUnfinished } from '../../shared/files/unfinished.ts';
import { Queue } from '../../shared/queue.ts';
import {
  ask,
  bytesOf,
  copyOnto,
  makeFolderIn,
  replaceFile,
  writeFile,
  written,
  type DirectoryEntry,
  type Entry,
  type FileEntry,
  type FileWriter,
} from './entries.ts';
import type { PageOperations } from './page-operations.ts';

/** The operations that a page's own file system and a phone's have in common. */
type EntryOperations = Omit<FileOperations, 'getFilePublicUrl' | 'httpRequest' | keyof PageOperations>;

/** What a file keeps while it is open. */
interface OpenFile {
  /** It takes one write at a time, and not everybody waits for one before the next. */
  writer?: { to: FileWriter; queue: Queue };
  /** The content as it was when the file was opened. */
  reader?: { data: Blob; position: number };
}
/**
 * The state is changed in place inside the handle object, so a read or write finds what opening
 * left only through a ref that carries the same handle.
 */
const stateOf = (file: FileRef): OpenFile => file.handle as OpenFile;
export const isOpen = (file: FileRef): boolean => stateOf(file).reader !== undefined;

export interface EntryStorage extends EntryOperations {
  /** The entry of a file or folder; a missing one is an error. */
  entryOf(file: FileRef): Promise<FileEntry>;
  folderOf(directory: DirectoryRef): Promise<DirectoryEntry>;
  /** Lets somebody fill a new file, which takes the old one's place when it is whole. */
  replace(file: FileRef, fill: (beside: FileEntry) => Promise<unknown>): Promise<FileEntry>;
  /** Gives a file new content, which takes the old one's place when it is whole. */
  store(file: FileRef, content: Blob): Promise<void>;
}

/** The operations on a file system of entries. The root folder of a type is opened once, and again after a failure. */
export function entryStorage(openRoot: (type: StorageKind) => Promise<DirectoryEntry>): EntryStorage {
  const roots = new Map<StorageKind, Promise<DirectoryEntry>>();
  const rootOf = (type: StorageKind): Promise<DirectoryEntry> => {
    // The map keeps the promise, so calls that arrive while the root is still opening share it.
    // The clearing of leftovers runs beside them and holds nobody up. A failed opening still
    // reaches its callers.
    let root = roots.get(type);
    if (!root) {
      root = openRoot(type);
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
    // parentOf relies on this: "a.txt" has no slash, so its parent path is cut to "" and means the
    // root, while "docs/a.txt" gives "docs".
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
  const writerOf = async (entry: FileEntry): Promise<FileWriter> =>
    ask((ok, fail) => entry.createWriter(ok, fail));

  const replace: EntryStorage['replace'] = async (file, fill) =>
    replaceFile(await parentOf(file), lastSegment(file.path), fill);

  const storage: EntryStorage = {
    entryOf: (file) => entryOf(file),
    folderOf: (directory) => folderOf(directory),
    replace,
    async store(file, content) {
      await replace(file, (beside) => writeFile(beside, content));
    },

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
      // The state goes first, so a write that comes during closing fails as not open. Writes
      // already queued keep their writer, and the empty job lets close wait for them.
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

    async read(file, length, offset) {
      const { reader } = stateOf(file);
      if (!reader) throw new Error('file not open');
      // Without a length the read goes to the end. With 10 bytes, position 8 and length 5, end is
      // 13 and slice gives the 2 bytes left. The position becomes 13, past the end, so the next
      // read without an offset throws "File EOF".
      const start = offset ?? reader.position;
      const end = length ? start + length : reader.data.size;
      if (Math.min(end, reader.data.size) <= start) throw new Error('File EOF');
      const bytes = await bytesOf(reader.data.slice(start, end));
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
      // Seeking belongs inside the job, because an earlier write may still be moving the shared
      // position. Empty content moves it too, but writes nothing.
      await writer.queue.run(async () => {
        const { to } = writer;
        if (position != null && position >= 0) to.seek(position);
        if (!content.size) return;
        // A phone's writer cuts off what follows.
        const end = to.position + content.size;
        // The tail is read afresh, as a snapshot in reader may be older than the last write. With
        // 10 bytes, position 2 and 3 new ones, end is 5: bytes 5 to 9 are added and 8 are written.
        // That leaves the writer at 10, hence the seek back to 5.
        const rest = end < to.length ? [await bytesOf((await contentOf(file)).slice(end))] : [];
        await written(to, () => to.write(new Blob([content, ...rest])));
        to.seek(end);
      });
    },

    async copyFile(file, newFile) {
      const entry = await entryOf(file);
      const parent = await parentOf(newFile);
      const name = lastSegment(newFile.path);
      // The type counts too, since two roots may both have the path "/". There the joined path
      // begins as "//a.txt" and is mended to "/a.txt".
      const isItself =
        file.type === newFile.type && entry.fullPath === `${parent.fullPath}/${name}`.replace('//', '/');
      if (!isItself) await copyOnto(entry, parent, name);
    },
    async renameObject(object, newName) {
      if (!isPlainName(newName)) throw new Error('Invalid new path');
      const entry: Entry = object.kind === 'file' ? await entryOf(object) : await folderOf(object);
      const parent = await ask<DirectoryEntry>((ok, fail) => entry.getParent(ok, fail));
      await ask((ok, fail) => entry.moveTo(parent, newName, ok, fail));
    },

    async mkDir({ type, path }) {
      await makeFolderIn(await rootOf(type), path);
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
      const { fullPath: home } = await rootOf(directory.type);
      // Paths are given from the root, not from the folder listed: with a root at "/app", start is
      // 5 and "/app/docs/a.txt" becomes "docs/a.txt".
      const start = home.replace(/\/?$/, '/').length;
      let level = [await folderOf(directory)];
      // Goes down level by level, so a folder comes before its content. Depth 0 or none lists only
      // the folder's own entries, 1 also those one level below, and Infinity ends when a level has
      // no folders.
      for (let left = depth ?? 0; level.length && left >= 0; left--) {
        const entries = (await Promise.all(level.map(entriesIn))).flat();
        for (const { fullPath, isFile } of entries) {
          const path = fullPath.slice(start).replace(/\/$/, ''); // a phone puts a "/" behind those of folders
          if (!isUnfinished(lastSegment(path))) found.push({ path, type: isFile ? 'file' : 'directory' });
        }
        level = entries.filter((entry) => !entry.isFile) as DirectoryEntry[];
      }
      return found;
    },
    async removeDirRecursive(directory) {
      // Awaited outside the catch below, so that a root that fails to open is reported and not
      // taken for a missing folder.
      await rootOf(directory.type);
      const folder = await folderOf(directory).catch(() => undefined); // what is not there needs no removing
      if (!folder) return;
      await ask<void>((ok, fail) => folder.removeRecursively(ok, fail));
    },
  };
  return storage;
}

async function removeForsaken(folder: DirectoryEntry): Promise<void> {
  for (const entry of await entriesIn(folder)) {
    if (!entry.isFile) await removeForsaken(entry as DirectoryEntry);
    else if (isUnfinished(lastSegment(entry.fullPath))) {
      // The name alone is not enough, as replaceFile may still be filling this file; its last
      // change decides.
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
  // Only an empty part marks the end, and the same reader must be asked again, as a new one would
  // start over.
  for (;;) {
    const part = await ask<Entry[]>((ok, fail) => reader.readEntries(ok, fail));
    if (!part.length) return found;
    found.push(...part);
  }
}
