import { keepFiles } from '../register.ts';
import { NodeDriver } from './node-driver.ts';

/** Keeps files on the server's disk. */
export function keepFilesOnDisk(): void {
  keepFiles({ createFS: (options) => new NodeDriver(options) });
}
