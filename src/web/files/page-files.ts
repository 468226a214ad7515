import type { FileOperations } from '../../shared/files/contract.ts';
import { sandboxStorage } from './sandbox.ts';

/**
 * The page's own storage. Files that came with the app lie in no storage unless a launcher has put them there: the page fetches
 * them, from where they lie beside its own.
 */
function pageStorage(): FileOperations {
  const storage = sandboxStorage();
  return {
    ...storage,
    async readAll(file) {
      if (file.type !== 'resource') return storage.readAll(file);
      const response = await fetch(new URL(file.path, document.baseURI));
      if (!response.ok) throw new Error(`${file.path} was answered with status ${response.status}`);
      return response.text();
    },
  };
}

/** What a page lends to the file system of the server side that runs in it. */
export const pageFiles = (
  resourceOrigin = (): string => location.origin,
): { storage: FileOperations; toShell: (request: object) => void; resourceOrigin: () => string } => ({
  storage: pageStorage(),
  // The launcher's page has no fixed origin: on phones it is a file. An app that it runs in place shares its window.
  toShell: (request) => window.parent.postMessage(request, '*'),
  resourceOrigin,
});
