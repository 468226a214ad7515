import type { DirectoryEntry, FileEntry } from '../files/entries.ts';

/**
 * The phone, as the launcher and its bridges use it: a member for each plugin of the hybrid host, with promises in place of
 * its callbacks. A member may be used from device-ready on; one that is optional is missing where the phone lacks it.
 */
export interface PhoneHost {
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
    /** A private folder of the launcher: "data" stays, "cache" may be emptied by the system. */
    root(kind: 'data' | 'cache'): Promise<DirectoryEntry>;
    /** Where a page of the launcher can load the file or folder from. Folders end in a slash. */
    addressOf(entry: { toURL(): string; readonly isFile: boolean }): string;
  };
  readonly http: {
    /** Requests that the web view refuses to other origins. */
    get(url: string): Promise<{ status: number; data: string }>;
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
  readonly network: {
    /** The type of the connection; "none" without one, and "unknown" counts as one. */
    type(): string;
  };
  readonly sleep: { prevent(): void; allow(): void };
  readonly statusBar: { overlaysWebView(status: boolean): void };
  readonly transfer: {
    /** Fails with the name of the transfer error. The listener stops the download by answering false. */
    download(url: string, to: FileEntry, onProgress?: (loaded: number) => unknown): Promise<void>;
  };
  readonly zip: {
    unzip(file: FileEntry, folder: DirectoryEntry): Promise<void>;
  };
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
