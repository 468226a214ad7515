import { setPlace } from '../place.ts';
import '../remote-fs.ts';
import { NodeDriver } from './node-driver.ts';

/** Keeps files on the server's disk. */
export function keepFilesOnDisk(): void {
  setPlace({ createFS: (options) => new NodeDriver(options) });
}
