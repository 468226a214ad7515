import type { DirectoryEntry, FileEntry } from '../files/entries.ts';
import type { CommonServices } from './common-services.ts';
import type { PhoneServices } from './services.ts';

/**
 * The phone, as the launcher and its bridges use it: a member for each plugin of the hybrid host, with promises in place of
 * its callbacks. A member may be used from device-ready on; one that is optional is missing where the phone lacks it.
 */
export interface PhoneHost extends CommonServices, PhoneServices {
  /** Whether the page runs inside the hybrid host at all. */
  isPresent(): boolean;
  /** Ends the native app, where the phone allows that. */
  exit?: (() => void) | undefined;

  readonly battery: {
    watch(report: (status: { level: number; isPlugged: boolean }) => void): void;
  };
  readonly cache: { clear(): Promise<void> };
  readonly device: {
    read(): { uuid: string; model: string; platform: string; version: string };
    name(): Promise<string>;
  };
  readonly dialogs: {
    /** Ends when somebody has dismissed it. */
    alert(message: string, title?: string, button?: string): Promise<void>;
    /** Gives the number of the pressed button, from 1. */
    confirm(message: string, title?: string, buttons?: string[]): Promise<number>;
    prompt(
      message: string,
      title?: string,
      buttons?: string[],
      text?: string,
    ): Promise<{ buttonIndex: number; input1: string }>;
    beep(times: number): void;
  };
  readonly files: {
    /** A private folder: "data" stays, "cache" may be emptied by the system, "package" is what the launcher came with. */
    root(kind: 'data' | 'cache' | 'package'): Promise<DirectoryEntry>;
    /** Where a page of the launcher can load the file or folder from. Folders end in a slash. */
    addressOf(entry: { toURL(): string; readonly isFile: boolean }): string;
  };
  readonly http: {
    /** Requests that the web view refuses to other origins. */
    get(url: string): Promise<{ status: number; data: string }>;
    /** Gives every answer, whatever its status. It is missing where the phone reaches no further than its pages. */
    send?: ((url: string, request: NativeRequest) => Promise<NativeAnswer>) | undefined;
  };
  /** The phone's protected store of secrets. */
  readonly keys?: {
    get(name: string): Promise<string | undefined>;
    set(name: string, value: string): Promise<void>;
    remove(name: string): Promise<void>;
  };
  /** A web server on the phone that serves the data folder to iPhones' web views. */
  readonly localServer?: {
    port(): Promise<number | string>;
    token(): Promise<string>;
  };
  readonly media: {
    /** A player and recorder for one sound file, which need not be there yet. It tells of its states by their numbers. */
    open(
      folder: DirectoryEntry,
      path: string,
      onState: (state: number) => void,
      onError: (error: unknown) => void,
    ): Sound;
  };
  readonly network: {
    /** The type of the connection; "none" without one, and "unknown" counts as one. */
    type(): string;
  };
  /** The app's page in the phone's own settings. */
  readonly preferences?: {
    fetch(key: string): Promise<unknown>;
    store(key: string, value: unknown): Promise<void>;
    show(): Promise<void>;
  };
  readonly sleep: { prevent(): void; allow(): void };
  readonly sqlite: {
    open(name: string): Promise<SqlConnection>;
    remove(name: string): Promise<void>;
  };
  readonly statusBar: {
    show(): void;
    hide(): void;
    /** Takes "#" and the digits. */
    setBackgroundColor(color: string): void;
    /** Lays it over the web view, or puts the web view below it. */
    overlaysWebView(status: boolean): void;
  };
  readonly transfer: {
    /** Fails with the name of the transfer error. The listener stops the download by answering false. */
    download(
      url: string,
      to: FileEntry,
      onProgress?: (loaded: number) => unknown,
      headers?: Record<string, string>,
    ): Promise<void>;
    /** Posts a file as a part of a form. It fails as a download does. */
    upload(
      file: FileEntry,
      url: string,
      form: UploadForm,
      onProgress?: (sent: number, total: number) => void,
    ): Promise<UploadAnswer>;
  };
}

export interface NativeRequest {
  method: string;
  headers: Record<string, string>;
  /** Parameters of the address. */
  params?: Record<string, string | string[]>;
  /** The content, and how it travels: a record as a form, a record or list as JSON, a text, bytes, a form with parts. */
  data?: unknown;
  serializer?: 'urlencoded' | 'json' | 'utf8' | 'raw' | 'multipart';
  responseType?: 'text' | 'arraybuffer';
  /** In seconds; a minute when absent. */
  readTimeout?: number;
}
export interface NativeAnswer {
  status: number;
  headers: Record<string, string>;
  /** A text, or the bytes that were asked for. */
  data: unknown;
}

export interface UploadForm {
  /** The name of the file's part; "file" when absent. */
  field?: string;
  fileName: string;
  type: string;
  params?: Record<string, string>;
  headers?: Record<string, string>;
}
export interface UploadAnswer {
  bytesSent: number;
  responseCode: number;
  response: string;
  /** Not every phone tells them. */
  headers?: Record<string, string>;
}

export interface SqlConnection {
  query(sql: string, parameters: readonly unknown[]): Promise<SqlRows>;
  close(): Promise<void>;
}
export interface SqlRows {
  rows: Record<string, unknown>[];
  affectedRows: number;
  insertId?: number | undefined;
}

export interface Sound {
  play(options?: object): void;
  pause(): void;
  stop(): void;
  release(): void;
  seekTo(milliseconds: number): void;
  setVolume(volume: number): void;
  /** With a sample rate the recording is compressed, where the phone leaves that choice. */
  startRecord(sampleRate?: number): void;
  pauseRecord(): void;
  resumeRecord(): void;
  stopRecord(): void;
  /** In seconds; -1 while it is not known. */
  duration(): number;
  position(): Promise<number>;
  recordLevels(): Promise<unknown>;
}

export const phone = {} as PhoneHost;

/** Puts members in, in place of any before: the program's entry those of the phone, tests what they need. */
export function lend(members: Partial<PhoneHost>): void {
  const found = Object.getOwnPropertyDescriptors(members);
  Object.defineProperties(
    phone,
    Object.fromEntries(
      Object.entries(found).map(([name, member]) => [name, { ...member, configurable: true }]),
    ),
  );
}
