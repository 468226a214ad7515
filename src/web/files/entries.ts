import { fileErrorName } from '../../shared/files/shell-protocol.ts';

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
  readonly error: unknown;
  onwriteend: (() => void) | null;
  seek(position: number): void;
  truncate(size: number): void;
  write(data: Blob): void;
}

/** Waits for one call into the file system. A phone's errors are bare codes; they get their names. */
export function ask<T>(call: (ok: Ok<T>, fail: Fail) => void): Promise<T> {
  return new Promise((resolve, reject) => {
    call(resolve, (error) => reject(namedError(error)));
  });
}

export function namedError(error: unknown): Error {
  if (error instanceof Error) return error;
  const { code } = (error ?? {}) as { code?: number };
  return new Error(fileErrorName(code ?? 0) ?? String(error));
}

/** Lets a writer do one thing and waits for its end. */
export function written(writer: FileWriter, act: () => void): Promise<void> {
  return new Promise((resolve, reject) => {
    writer.onwriteend = () => (writer.error ? reject(namedError(writer.error)) : resolve());
    act();
  });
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
