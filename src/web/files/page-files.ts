import type { FileOperations } from '../../shared/files/contract.ts';
import { sandboxStorage } from './sandbox.ts';

/** What a page lends to the file system of the server side that runs in it. */
export const pageFiles = (
  resourceOrigin = (): string => location.origin,
): { storage: FileOperations; toShell: (request: object) => void; resourceOrigin: () => string } => ({
  storage: sandboxStorage(),
  // The launcher's page has no fixed origin: on phones it is a file. An app that it runs in place shares its window.
  toShell: (request) => window.parent.postMessage(request, '*'),
  resourceOrigin,
});
