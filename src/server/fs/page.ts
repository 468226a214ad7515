import type { FileOperations } from '../../shared/files/contract.ts';
import type { ShellRequest } from '../../shared/files/shell-protocol.ts';
import { LocalDriver } from './local-driver.ts';
import { keepFiles } from './register.ts';
import { ShellDriver } from './shell-driver.ts';

/** What the page's entry lends to the server side's files. */
export interface PageFiles {
  /** The page's own file system and requests. */
  storage: FileOperations;
  /** Posts a request to the launcher's window. */
  toShell: (request: ShellRequest) => void;
  /** Where the resources that were shipped with the app are fetched from. */
  resourceOrigin: () => string;
}

/** Keeps files where a page can: on the phone inside the launcher, else in the page's own file system. */
export function keepFilesInPage(page: PageFiles): void {
  keepFiles({
    createFS: ({ app }) =>
      app?.device.isInShell ? new ShellDriver({ app }, page.toShell) : new LocalDriver(page.storage),
    resourceOrigin: page.resourceOrigin,
  });
}
