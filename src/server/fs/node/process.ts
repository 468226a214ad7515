import { log } from '../../core/process/log.ts';
import { keepFiles } from '../register.ts';
import { typeMap } from './disk-paths.ts';
import { NodeDriver } from './node-driver.ts';
import { removeForsaken } from './replace-file.ts';

/** Keeps files on the server's disk. */
export function keepFilesOnDisk(): void {
  keepFiles({
    createFS(options) {
      const driver = new NodeDriver(options);
      if (driver.appRoot) {
        removeForsaken(`${driver.appRoot}/${typeMap.permanent}`).catch((error: unknown) =>
          log('WARN', `Unfinished files not removed: ${String(error)}`, 'FS.start'),
        );
      }
      return driver;
    },
  });
}
