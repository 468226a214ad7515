/*
 * Drops expired sessions from a process's index and deletes their trace files. The work is one
 * task in the queue that index writes and trace appends also use, so no slot is written while the
 * index is read and rebuilt. It sorts the slots into kept and dropped, removes the trace files of
 * the dropped ones, then rewrites or deletes the index. If that index is this process's own, the
 * slot numbers in memory are moved last, still within the same task.
 */
import { failureText } from '../../../shared/failure-text.ts';
import { isMissing, type FileRef } from '../../../shared/files/contract.ts';
import { joinBytes } from '../../../shared/files/text.ts';
import { closing, replaceContent } from '../../../shared/files/transfer.ts';
import { log } from '../../core/process/log.ts';
import { state } from '../../core/process/state.ts';
import { FS } from '../../fs/fs.ts';
import { processFiles } from '../process.ts';
import { untraced } from './console-capture.ts';
import { doing, fileWork, placeOf } from './file-work.ts';
import { indexFile, slotsMoved } from './session-index.ts';
import { isOld, recordIn, slotSize, type SessionRecord } from './slots.ts';
import { traceFile } from './trace-file.ts';

export interface PurgeOptions {
  /** Sessions that began before it are dropped; 30 days ago without it. */
  beforeDate?: Date | string;
  /** Another process of the same app, or another app's root folder. */
  workerIdx?: number;
  appPath?: string;
  logFn?: typeof log;
}

const days = 86_400_000;
const sender = 'App.DTT.purgeSessionsInfo';

let purging = false;

/** Drops old sessions from the index, and their trace files. One purge at a time is enough: another call has nothing to do. */
export function purgeSessionsInfo(options: PurgeOptions, done: (error?: string) => void): void {
  // The flag is set before the task is queued, so a call that comes while the first one still
  // waits also returns at once, without an error and whatever its options.
  if (purging) return done();
  purging = true;
  void fileWork.run(async () => {
    let message: string | undefined;
    try {
      await purge(options);
    } catch (error) {
      message = failureText(error);
      tell(options, message);
    }
    purging = false;
    done(message);
  });
}

const tell = ({ logFn = log }: PurgeOptions, message: string, from = sender): void =>
  untraced(() => logFn('WARN', message, from));

async function purge(options: PurgeOptions): Promise<void> {
  const own = processFiles();
  const { workerIdx = state.info?.workerIdx, appPath } = options;
  const files = appPath === undefined ? own : FS.createFS({ rootPath: appPath });
  const before = new Date(options.beforeDate ?? Date.now() - 30 * days);
  // Without this check an invalid date would drop the whole index: isOld negates a comparison, and
  // that is false for each record then.
  if (Number.isNaN(before.getTime())) throw new Error(`${String(options.beforeDate)} is no date`);
  if (!files) return;

  const file = indexFile(workerIdx);
  const place = placeOf(files, file);
  const { kept, moved, dropped } = await sort(files, file, before, `read: ${place}`, (message) =>
    tell(options, message),
  );
  if (!dropped.length) return;
  for (const record of dropped) {
    if (record?.dttFile) await remove(files, traceFile(record.sessionID!), options);
  }
  if (!kept.length) await remove(files, file, options);
  else {
    const written = replaceContent(files.storage, file, [joinBytes(kept)]);
    await doing(`writing DTT index file (write: ${place})`, written);
  }
  // The slots in memory must follow the file before the next queued write, or a change would land
  // on another session's record. An index at another place, of another worker or app, leaves them
  // alone.
  if (own && place === placeOf(own, indexFile(state.info?.workerIdx))) slotsMoved(moved);
}

interface Sorted {
  kept: Uint8Array[];
  /** The old and the new place of those that are kept. */
  moved: Map<number, number>;
  /**
   * Undefined stands for an empty or unreadable slot. It counts as dropped, so one such slot is
   * enough to have the index rewritten.
   */
  dropped: (Partial<SessionRecord> | undefined)[];
}

async function sort(
  { storage }: FS,
  file: FileRef,
  before: Date,
  place: string,
  warn: (message: string) => void,
): Promise<Sorted> {
  const sorted: Sorted = { kept: [], moved: new Map(), dropped: [] };
  try {
    await storage.openFile(file);
  } catch (error) {
    if (isMissing(error)) return sorted;
    throw new Error(`Error while opening index file (${place}): ${String(error)}`, { cause: error });
  }
  await closing(storage, file, async () => {
    for (let at = 0; ; at++) {
      const slot = await doing(`reading index file (${place})`, storage.read(file, slotSize));
      if (!slot) return;
      const record = recordIn(slot);
      if (!record) {
        const what = slot.some(Boolean) ? 'unreadable' : 'empty';
        warn(`Error while reading DTT index file (${place}): ${what} block at pos ${at * slotSize}`);
      }
      if (isOld(record, before)) sorted.dropped.push(record);
      else {
        // With slots 1 and 2 of five dropped, the map takes 0 to 0, 3 to 1 and 4 to 2; its size is
        // the new number of slots.
        sorted.moved.set(at, sorted.kept.length);
        sorted.kept.push(slot);
      }
    }
  });
  return sorted;
}

/**
 * A failed delete is only logged: the purge goes on, and its caller hears of no error.
 */
async function remove(files: FS, file: FileRef, options: PurgeOptions): Promise<void> {
  try {
    await files.storage.deleteFile(file);
  } catch (error) {
    const message = `Error while removing DTT file (${placeOf(files, file)}): ${String(error)}`;
    tell(options, message, 'App.DTT.deleteOldSessionInfo');
  }
}
