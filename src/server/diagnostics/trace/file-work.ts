import type { FileRef } from '../../../shared/files/contract.ts';
import { Queue } from '../../../shared/queue.ts';
import { log } from '../../core/process/log.ts';
import type { FS } from '../../fs/fs.ts';
import { untraced } from './console-capture.ts';

/** What all work on the files of traces has in common. */

/** It takes turns: deliveries keep their order, and a purge meets no write. */
export const fileWork = new Queue();

/** How messages name a file. */
export const placeOf = (files: FS, file: FileRef): string => files.fullPathOf?.(file) ?? file.path;

/** Waits for a step; its failure says what was done. */
export async function doing<T>(what: string, step: Promise<T>): Promise<T> {
  try {
    return await step;
  } catch (cause) {
    throw new Error(`Error while ${what}: ${String(cause)}`, { cause });
  }
}

/** The traces' own troubles go to the process's log, and never into a trace. */
export function warn(message: string, sender: string): void {
  untraced(() => log('WARN', message, sender));
}
