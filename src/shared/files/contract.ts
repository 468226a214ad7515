/**
 * What a place that keeps files can do, whether it is a server's disk, a page's own file system, a phone or a connector.
 * Both sides use it: the server side's file system stands on one such storage, and a phone's launcher answers with
 * another.
 */

/** The kinds of storage. Files of the private kind must never be reachable from outside the app. */
export const internalType = {
  permanent: 'permanent',
  temp: 'temp',
  resource: 'resource',
  blob: 'blob',
  private: 'private',
} as const;
export type StorageKind = keyof typeof internalType;

/** Names one file. */
export interface FileRef {
  readonly kind: 'file';
  type: StorageKind;
  /** Relative to the root of its type, with "/" as separator. */
  path: string;
  /** How its text is written; none stands for UTF-8. */
  encoding?: string | null;
  /** What the storage remembers about the file while it is open. Nobody else looks inside. */
  readonly handle: object;
}

/** A file together with the storage that holds it. */
export interface StoredRef extends FileRef {
  readonly fs: { readonly storage: FileOperations };
}

/** Names one folder; an empty path is the root of its type. */
export interface DirectoryRef {
  readonly kind: 'directory';
  type: StorageKind;
  path: string;
}

export interface ListedEntry {
  path: string;
  type: 'file' | 'directory';
}

export const fileRef = (type: StorageKind, path: string): FileRef => ({
  kind: 'file',
  type,
  path,
  handle: {},
});

/** A file or folder among other values. */
export function refOf(value: unknown): FileRef | DirectoryRef | undefined {
  const { kind } = (value ?? {}) as { kind?: unknown };
  return kind === 'file' || kind === 'directory' ? (value as FileRef | DirectoryRef) : undefined;
}

export type ByteBuffer = ArrayBuffer | ArrayBufferView;

export interface HttpRequestOptions {
  /** The method of a `get` or a `download`. */
  method?: string;
  headers?: Record<string, string>;
  params?: Record<string, unknown>;
  /** A text, bytes, or a record that travels as JSON. */
  body?: unknown;
  bodyType?: string;
  authentication?: { username: string; password: string };
  /** Milliseconds for the whole request; 0 or none: no limit. */
  timeOut?: number;
  /** On a server: ask for compressed content; true when absent. */
  gzip?: boolean;
  responseType?: 'text' | 'arraybuffer';
  /** On a phone: whether the phone's own HTTP plugin carries the request. */
  usePlugin?: boolean;
  fileName?: string;
  nameField?: string;
  fileContentType?: string;

  _file?: FileRef;
  _fileName?: string;
  _nameField?: string;
  _fileContentType?: string;
  _fileSize?: number;
}

/** The one answer to a request. A status of 400 or more is no error: the caller judges it. */
export interface HttpResponse {
  status?: number;
  headers?: Record<string, string | string[] | undefined>;
  /** A server leaves it out of a large download, whose content stands in `file`. */
  body?: any;
  /** What kept the request from being answered. */
  error?: Error;
  /** The address of a file that a phone has downloaded. */
  publicUrl?: string;
  /** After a download: the file that holds the content. */
  file?: FileRef;
}

/** An address, and what is told while a request runs; answering false stops the request. */
export interface UrlRef {
  readonly url: string;
  onUploadProgress?(sent: number, total: number): unknown;
  onDownloadProgress?(received: number, total: number | undefined): unknown;
}

/**
 * The operations. Each ends with its result or with an error. Writing goes `createFile` or `openFileForAppend`, `write`,
 * `close`; reading goes `openFile`, `read` or `readLine`, `close`; all others need no open file.
 */
export interface FileOperations {
  /** The address under which the file can be fetched, if any; at once where the storage knows it by itself. */
  getFilePublicUrl(file: FileRef): string | undefined | Promise<string | undefined>;
  createFile(file: FileRef): Promise<void>;
  openFile(file: FileRef): Promise<void>;
  openFileForAppend(file: FileRef): Promise<void>;
  close(file: FileRef): Promise<void>;
  fileExists(file: FileRef): Promise<boolean>;
  readLine(file: FileRef, onLine: (line: string) => void): Promise<void>;
  /** Ends a running `readLine`. */
  break(file: FileRef): void;
  /** Nothing, or the error "File EOF", at the end of the file. */
  read(file: FileRef, length?: number | null, offset?: number | null): Promise<Uint8Array | undefined>;
  readAll(file: FileRef): Promise<string>;
  readSync?(file: FileRef): string | Uint8Array;
  write(
    file: FileRef,
    data: unknown,
    offset?: number | null,
    size?: number | null,
    position?: number | null,
  ): Promise<void>;
  copyFile(file: FileRef, newFile: FileRef): Promise<void>;
  renameObject(object: FileRef | DirectoryRef, newName: string): Promise<void>;
  fileLength(file: FileRef): Promise<number>;
  fileDateTime(file: FileRef): Promise<Date>;
  deleteFile(file: FileRef): Promise<void>;
  zipFile(file: FileRef, zipFile: FileRef): Promise<void>;
  unzip(file: FileRef, directory: DirectoryRef): Promise<void>;
  mkDir(directory: DirectoryRef): Promise<void>;
  dirExists(directory: DirectoryRef): Promise<boolean>;
  copyDir(directory: DirectoryRef, newDirectory: DirectoryRef): Promise<void>;
  /** The folder's own entries; with a depth also those of so many levels below. */
  readDirectory(directory: DirectoryRef, depth?: number | null): Promise<ListedEntry[]>;
  zipDirectory(directory: DirectoryRef, zipFile: FileRef): Promise<void>;
  removeDirRecursive(directory: DirectoryRef): Promise<void>;
  httpRequest(url: UrlRef, method: string, options?: HttpRequestOptions): Promise<HttpResponse>;
  /** Copies a file to another storage. */
  put(file: FileRef, destination?: StoredRef): Promise<void>;
}

export type Operation = Exclude<keyof FileOperations, 'break' | 'readSync'>;
export type ResultOf<O extends Operation> = Awaited<ReturnType<FileOperations[O]>>;

/**
 * How each operation answers a callback: with an error alone; with a value, then an error; or with one value that stands
 * for a failure too (false, no address, a response that holds the error).
 */
export const answers = {
  getFilePublicUrl: 'address',
  createFile: 'error',
  openFile: 'error',
  openFileForAppend: 'error',
  close: 'error',
  fileExists: 'exists',
  readLine: 'error',
  read: 'value',
  readAll: 'value',
  write: 'error',
  copyFile: 'error',
  renameObject: 'error',
  fileLength: 'value',
  fileDateTime: 'value',
  deleteFile: 'error',
  zipFile: 'error',
  unzip: 'error',
  mkDir: 'error',
  dirExists: 'exists',
  copyDir: 'error',
  readDirectory: 'value',
  zipDirectory: 'error',
  removeDirRecursive: 'error',
  httpRequest: 'response',
  put: 'error',
} as const satisfies Record<Operation, 'error' | 'value' | 'exists' | 'address' | 'response'>;

/** True when a file or folder was missing, in the words of any storage. */
export function isMissing(error: unknown): boolean {
  const { code, name, message } = (error ?? {}) as { code?: unknown; name?: unknown; message?: unknown };
  return code === 'ENOENT' || name === 'NotFoundError' || message === 'NOT_FOUND_ERR';
}
