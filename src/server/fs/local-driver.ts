import type { FileOperations } from '../../shared/files/contract.ts';
import { publish } from '../core/namespace.ts';
import { FS } from './fs.ts';

/** The file system of a page that no launcher hosts: the page's own storage, as the entry hands it in. */
export class LocalDriver extends FS {
  constructor(pageFiles: FileOperations) {
    super();
    this.storage = pageFiles;
  }
}
publish('LocalDriver', LocalDriver);
