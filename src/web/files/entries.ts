import { fileErrorName } from '../../shared/files/shell-protocol.ts';
import { unfinishedName } from '../../shared/files/unfinished.ts';

/** The file system of entries that browsers offer to pages, and a phone's file plugin to the launcher. */

type Ok<T> = (value: T) => void;
type Fail = (error: unknown) => void;

export interface Entry {
  readonly isFile: boolean;
  readonly fullPath: string;
  toURL(): string;
  getParent(ok: Ok<DirectoryEntry>, fail: Fail): void;
  getMetadata(ok: Ok<{ modificationTime: Date; size: number }>, fail: Fail): void;
  moveTo(parent: DirectoryEntry, name: string, ok: Ok<Entry>, fail: Fail): void;
  copyTo(parent: DirectoryEntry, name: string, ok: Ok<Entry>, fail: Fail): void;
  remove(ok: Ok<void>, fail: Fail): void;
}

export interface FileEntry extends Entry {
  file(ok: Ok<Blob>, fail: Fail): void;
  createWriter(ok: Ok<FileWriter>, fail: Fail): void;
}

export interface DirectoryEntry extends Entry {
  getFile(path: string, options: { create?: boolean }, ok: Ok<FileEntry>, fail: Fail): void;
  getDirectory(path: string, options: { create?: boolean }, ok: Ok<DirectoryEntry>, fail: Fail): void;
  createReader(): { readEntries(ok: Ok<Entry[]>, fail: Fail): void };
  removeRecursively(ok: Ok<void>, fail: Fail): void;
}

export interface FileWriter {
  readonly length: number;
  readonly position: number;
  readonly error: unknown;
  onerror: (() => void) | null;
  onwriteend: (() => void) | null;
  seek(position: number): void;
  truncate(size: number): void;
  write(data: Blob): void;
}

/** Waits for one call into the file system. Its errors carry the same names on phones and in browsers. */
export function ask<T>(call: (ok: Ok<T>, fail: Fail) => void): Promise<T> {
  return new Promise((resolve, reject) => {
    call(resolve, (error) => reject(namedError(error)));
  });
}

/** A phone's errors are bare codes, and those of browsers have sentences and names such as "NotFoundError". */
export function namedError(error: unknown): Error {
  if (error instanceof DOMException) {
    const words = error.name.replace(/Error$/, '').match(/[A-Z][a-z]*/g) ?? ['unknown'];
    return new Error(`${words.join('_').toUpperCase()}_ERR`, { cause: error });
  }
  if (error instanceof Error) return error;
  const { code } = (error ?? {}) as { code?: number };
  return new Error(fileErrorName(code ?? 0) ?? String(error));
}

/** Lets a writer do one thing and waits for its end. */
export function written(writer: FileWriter, act: () => void): Promise<void> {
  return new Promise((resolve, reject) => {
    let hasFailed = false; // a phone's writer keeps an error for ever
    writer.onerror = () => void (hasFailed = true);
    writer.onwriteend = () => (hasFailed ? reject(namedError(writer.error)) : resolve());
    act();
  });
}

/** Opens a folder, and makes what is missing on the way to it. */
export async function makeFolderIn(parent: DirectoryEntry, path: string): Promise<DirectoryEntry> {
  let folder = parent;
  for (const name of path.split('/')) {
    if (!name || name === '.') continue;
    const above = folder;
    folder = await ask((ok, fail) => above.getDirectory(name, { create: true }, ok, fail));
  }
  return folder;
}

/** Gives a file this content and no other. */
export async function writeFile(entry: FileEntry, content: Blob): Promise<void> {
  const writer = await ask<FileWriter>((ok, fail) => entry.createWriter(ok, fail));
  if (writer.length) await written(writer, () => writer.truncate(0));
  if (content.size) await written(writer, () => writer.write(content));
}

/** Reads with the page's own reader, since a phone's file plugin puts one of its kind in its place. */
export function bytesOf(data: Blob): Promise<Uint8Array<ArrayBuffer>> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(new Uint8Array(reader.result as ArrayBuffer));
    reader.onerror = () => reject(namedError(reader.error));
    reader.readAsArrayBuffer(data);
  });
}

/** Lets somebody fill a new file, which takes the place of that name when it is whole. */
export async function replaceFile(
  parent: DirectoryEntry,
  name: string,
  fill: (beside: FileEntry) => Promise<unknown>,
): Promise<FileEntry> {
  const beside = await ask<FileEntry>((ok, fail) =>
    parent.getFile(unfinishedName(), { create: true }, ok, fail),
  );
  return moveOnto(beside, parent, name, fill);
}

/** An iPhone copies to new names alone, but moves onto others. */
export async function copyOnto(entry: FileEntry, parent: DirectoryEntry, name: string): Promise<void> {
  const copy = await ask<Entry>((ok, fail) => entry.copyTo(parent, unfinishedName(), ok, fail));
  await moveOnto(copy as FileEntry, parent, name);
}

async function moveOnto(
  beside: FileEntry,
  parent: DirectoryEntry,
  name: string,
  fill?: (beside: FileEntry) => Promise<unknown>,
): Promise<FileEntry> {
  try {
    await fill?.(beside);
    return await ask<FileEntry>((ok, fail) => beside.moveTo(parent, name, ok as Ok<Entry>, fail));
  } catch (error) {
    await ask<void>((ok, fail) => beside.remove(ok, fail)).catch(() => {}); // the first error counts
    throw error;
  }
}
