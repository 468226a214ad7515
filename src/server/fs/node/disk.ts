import { constants, readFileSync, type WriteStream } from 'node:fs';
import {
  cp,
  mkdir,
  open,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  unlink,
  type FileHandle,
} from 'node:fs/promises';
import path from 'node:path';
import { finished } from 'node:stream/promises';
import type { DirectoryRef, FileOperations, FileRef, ListedEntry } from '../../../shared/files/contract.ts';
import { besidePath, isPlainName, lastSegment } from '../../../shared/files/paths.ts';
import { bytesToWrite, decodeText, isBytes } from '../../../shared/files/text.ts';
import { put, readLines, stopLines } from '../../../shared/files/transfer.ts';
import { isUnfinished } from '../../../shared/files/unfinished.ts';
import { Queue } from '../../../shared/queue.ts';
import { httpRequest } from './http-request.ts';
import type { NodeDriver } from './node-driver.ts';
import { replaceWithCopy } from './replace-file.ts';
import { readZip, writeZip } from './zip.ts';

/** The operations on a server's disk. A refused path never touches it. */
export function diskStorage(driver: NodeDriver): FileOperations {
  const readable = (object: FileRef | DirectoryRef, refusal = 'Invalid path'): string =>
    allowed(driver.checkPath(false, object), refusal);
  const writable = (object: FileRef | DirectoryRef, refusal = 'Invalid path'): string =>
    allowed(driver.checkPath(true, object), refusal);

  const storage: FileOperations = {
    getFilePublicUrl: ({ type, path: name }) => driver.publicUrlOf(type, name),

    async createFile(file) {
      await openWriter(file, writable(file), 'w');
    },
    async openFileForAppend(file) {
      const target = writable(file);
      await openWriter(file, target, 'a').catch((cause: unknown) => {
        throw new Error('Open file for append error', { cause });
      });
    },
    async openFile(file) {
      const source = readable(file);
      await closeHandle(stateOf(file).reader?.handle);
      stateOf(file).reader = { handle: await openHandle(source, 'r'), position: 0 };
    },
    async close(file) {
      const { reader, writer } = stateOf(file);
      delete stateOf(file).reader;
      delete stateOf(file).writer;
      await Promise.all([closeHandle(reader?.handle), writer?.close()]);
    },

    async fileExists(file) {
      return (await stat(readable(file))).isFile();
    },
    async fileLength(file) {
      return (await stat(readable(file))).size;
    },
    async fileDateTime(file) {
      return (await stat(readable(file))).mtime;
    },
    async deleteFile(file) {
      await unlink(writable(file));
    },

    async readLine(file, onLine) {
      await readLines(storage, file, onLine);
    },
    break: stopLines,

    async read(file, length, offset) {
      readable(file);
      const { reader } = stateOf(file);
      if (!reader) throw new Error('File not opened');
      const start = offset ?? reader.position;
      const left = (await reader.handle.stat()).size - start;
      const bytes = await readRange(reader.handle, start, length ? Math.min(length, left) : left);
      reader.position = start + bytes.length;
      return bytes.length ? bytes : undefined;
    },
    async readAll(file) {
      return decodeText(await readFile(readable(file)), file.encoding);
    },
    readSync(file) {
      const bytes = readFileSync(readable(file));
      return file.encoding ? decodeText(bytes, file.encoding) : bytes;
    },

    async write(file, data, offset, size, position) {
      const { writer } = stateOf(file);
      if (!writer) throw new Error('File not open for write');
      if (data == null || data === '') throw new Error('No data to write');
      const isPlaced = isBytes(data) && position != null && position >= 0;
      await writer.write(bytesToWrite(data, file.encoding, offset, size), isPlaced ? position : undefined);
    },

    async copyFile(file, newFile) {
      const source = readable(file, 'Invalid old path');
      const target = writable(newFile, 'Invalid new path');
      const status = await stat(source).catch(() => undefined);
      if (!status?.isFile()) throw new Error("Error: file to copy doesn't exist");
      if (source === target) return;
      await replaceWithCopy(target, source);
    },
    async put(file, destination) {
      const isItself =
        destination?.fs.storage === storage &&
        driver.checkPath(true, destination) === readable(file) &&
        (await exists(readable(file)));
      if (!isItself) await put(storage, file, destination);
    },
    async renameObject(object, newName) {
      const source = readable(object, 'Invalid old path');
      const target = isPlainName(newName)
        ? driver.checkPath(true, { type: object.type, path: besidePath(object.path, newName) })
        : undefined;
      await rename(source, allowed(target, 'Invalid new path'));
    },

    async zipFile(file, zipFile) {
      const source = readable(file, 'Invalid paths');
      const target = writable(zipFile, 'Invalid paths');
      await writeZip(target, [{ name: lastSegment(file.path), path: source, isFolder: false }]);
    },
    async zipDirectory(directory, zipFile) {
      const folder = readable(directory, 'Invalid paths');
      const target = writable(zipFile, 'Invalid paths');
      if (!(await exists(folder))) throw new Error("Directory doesn't exist");
      const entries = await listFolder(folder, Infinity, (name) => name[0] === '.');
      await writeZip(
        target,
        entries
          .map(({ path: name, type }) => ({
            name,
            path: `${folder}/${name}`,
            isFolder: type === 'directory',
          }))
          .filter((source) => source.path !== target),
      );
    },
    async unzip(file, directory) {
      const archive = readable(file);
      await readZip(archive, writable(directory, 'Invalid newPath'));
    },

    async mkDir(directory) {
      await mkdir(writable(directory), { recursive: true });
    },
    dirExists: async (directory) => exists(readable(directory)),
    async copyDir(directory, newDirectory) {
      const source = readable(directory, 'Invalid paths');
      const target = writable(newDirectory, 'Invalid paths');
      if (!(await exists(source))) throw new Error(`Directory ${directory.path} doesn't exist`);
      if (`${target}/`.startsWith(`${source}/`)) throw new Error('A folder is not copied into itself');
      await copyFolder(source, target);
    },
    async readDirectory(directory, depth) {
      const entries = await listFolder(readable(directory), depth ?? 0);
      const above = directory.path ? `${directory.path}/` : '';
      return entries.map((entry) => ({ ...entry, path: above + entry.path }));
    },
    async removeDirRecursive(directory) {
      await rm(writable(directory), { recursive: true, force: true });
    },

    httpRequest: (url, method, options) => httpRequest(driver, url, method, options),
  };
  return storage;
}

/** Writes bytes over those at a position. A missing file is made. */
export async function overwrite(
  target: string | undefined,
  bytes: Uint8Array,
  position: number,
): Promise<void> {
  const handle = await open(allowed(target, 'Invalid path'), constants.O_RDWR | constants.O_CREAT);
  try {
    await handle.write(bytes, 0, bytes.length, position);
  } finally {
    await handle.close();
  }
}

/** Adds bytes to a file. What a full disk has left of them is taken off again. */
export async function appendWhole(target: string | undefined, bytes: Uint8Array): Promise<void> {
  const handle = await open(allowed(target, 'Invalid path'), 'a');
  try {
    const { size } = await handle.stat();
    try {
      await writeAll(handle, bytes, null);
    } catch (error) {
      await handle.truncate(size);
      throw error;
    }
  } finally {
    await handle.close();
  }
}

/** The system may take less at a time. Without a position it puts every write behind the last byte. */
async function writeAll(handle: FileHandle, bytes: Uint8Array, position: number | null): Promise<void> {
  for (let done = 0; done < bytes.length;) {
    const at = position === null ? null : position + done;
    done += (await handle.write(bytes, done, bytes.length - done, at)).bytesWritten;
  }
}

function allowed(checked: string | undefined, refusal: string): string {
  if (checked === undefined) throw new Error(refusal);
  return checked;
}

/** What a file keeps while it is open. */
interface OpenFile {
  reader?: { handle: FileHandle; position: number };
  writer?: Writer;
}
const stateOf = (file: FileRef): OpenFile => file.handle as OpenFile;

async function openWriter(file: FileRef, target: string, flags: 'w' | 'a'): Promise<void> {
  await stateOf(file).writer?.close();
  stateOf(file).writer = new Writer(await openHandle(target, flags), flags === 'w' ? 0 : null);
}

/** All open files. Newer versions of Node end the process over one that somebody drops without closing it. */
const handles = new Set<FileHandle>();

async function openHandle(target: string, flags: 'r' | 'w' | 'a'): Promise<FileHandle> {
  const handle = await open(target, flags);
  handles.add(handle);
  return handle;
}

async function closeHandle(handle: FileHandle | undefined): Promise<void> {
  if (!handle) return;
  handles.delete(handle);
  await handle.close();
}

class Writer {
  #handle: FileHandle;
  /** Where the next write goes; none when the system puts every write behind the last byte. */
  #position: number | null;
  #stream: WriteStream | undefined;
  /** Not everybody waits for a write before the next. */
  #writes = new Queue();
  #underWay = new Set<Promise<void>>();

  constructor(handle: FileHandle, position: number | null) {
    this.#handle = handle;
    this.#position = position;
  }

  write(bytes: Uint8Array, position?: number): Promise<void> {
    const write = this.#writes.run(() => this.#write(bytes, position));
    this.#underWay.add(write);
    return write.finally(() => this.#underWay.delete(write));
  }
  async #write(bytes: Uint8Array, position?: number): Promise<void> {
    if (this.#position !== null && position !== undefined) this.#position = position;
    await writeAll(this.#handle, bytes, this.#position);
    if (this.#position !== null) this.#position += bytes.length;
  }

  /** The file as a stream, for those who pipe into it. It closes the file when it ends. */
  get stream(): WriteStream {
    this.#stream ??= this.#handle.createWriteStream(this.#position === null ? {} : { start: this.#position });
    return this.#stream;
  }

  /** Fails when what was still to be written does not reach the disk. */
  async close(): Promise<void> {
    const underWay = [...this.#underWay];
    try {
      await this.#writes.run(() => this.#stream && finished(this.#stream.end()));
      await Promise.all(underWay);
    } finally {
      await closeHandle(this.#handle);
    }
  }
}

async function readRange(handle: FileHandle, start: number, length: number): Promise<Uint8Array> {
  if (start < 0) throw new Error('Offset must not be negative');
  const bytes = new Uint8Array(Math.max(length, 0));
  let done = 0;
  while (done < bytes.length) {
    const { bytesRead } = await handle.read(bytes, done, bytes.length - done, start + done);
    if (!bytesRead) break;
    done += bytesRead;
  }
  return done === bytes.length ? bytes : bytes.slice(0, done);
}

const exists = (place: string): Promise<boolean> =>
  stat(place).then(
    () => true,
    () => false,
  );

/** Copies a folder's content over what the other folder has. Each file there is the old one or the new one, whole. */
async function copyFolder(source: string, target: string): Promise<void> {
  await mkdir(target, { recursive: true });
  for (const entry of await readdir(source, { withFileTypes: true })) {
    const [from, to] = [path.join(source, entry.name), path.join(target, entry.name)];
    if (entry.isDirectory()) await copyFolder(from, to);
    else if (!entry.isFile()) await cp(from, to); // a link stays one
    else if (!isUnfinished(entry.name)) await replaceWithCopy(to, from);
  }
}

/** The entries below a folder, down to a depth, sorted by their paths from there. */
async function listFolder(
  folder: string,
  depth: number,
  isLeftOut = (_name: string): boolean => false,
): Promise<ListedEntry[]> {
  const entries: ListedEntry[] = [];
  const list = async (below: string, level: number): Promise<void> => {
    for (const entry of await readdir(path.join(folder, below), { withFileTypes: true })) {
      if (isUnfinished(entry.name) || isLeftOut(entry.name)) continue;
      const name = below + entry.name;
      const kind = entry.isSymbolicLink() ? await stat(path.join(folder, name)) : entry;
      entries.push({ path: name, type: kind.isFile() ? 'file' : 'directory' });
      if (kind.isDirectory() && level < depth) await list(`${name}/`, level + 1);
    }
  };
  await list('', 0);
  return entries.sort((a, b) => (a.path < b.path ? -1 : 1));
}
