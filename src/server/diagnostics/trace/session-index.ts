import { failureText } from '../../../shared/failure-text.ts';
import { fileRef, isMissing, type FileRef } from '../../../shared/files/contract.ts';
import { state } from '../../core/process/state.ts';
import type { Session } from '../../core/session/session.ts';
import type { FS } from '../../fs/fs.ts';
import { processFiles } from '../process.ts';
import { doing, fileWork, placeOf, warn } from './file-work.ts';
import { slotOf, slotSize, type SessionRecord } from './slots.ts';
import type { DTT } from './dtt.ts';

/** This process's sessions in the index. Records of earlier runs of the process stand before them in the file. */

interface Entry {
  readonly record: SessionRecord;
  /** Its place in the file; absent until it is written. */
  slot?: number | undefined;
}

const entries = new Map<string, Entry>();
const changed = new Set<Entry>();
/** How many slots the file at that place has; nobody knows before the first write. */
let index: { place: string; slots: number } | undefined;

export const indexFile = (workerIdx: number | undefined): FileRef =>
  fileRef('private', `log/index${workerIdx ?? 0}.json`);

/**
 * Notes something about a session whose trace goes to a file. The session has a record from the moment when it may be
 * written to disk.
 */
export function updateSessionInfo(session: Session, changes?: Partial<SessionRecord>): void {
  const trace = session.dttobj as DTT;
  if (!trace.traceEnabled) return;
  let entry = entries.get(session.id);
  if (!entry) {
    if (!trace.canTraceSession()) return;
    entry = { record: newRecord(session) };
    entries.set(session.id, entry);
    plan(entry);
  }
  const { record } = entry;
  const news = Object.entries(changes ?? {}).filter(
    ([name, value]) => value !== record[name as keyof SessionRecord],
  );
  if (!news.length) return;
  Object.assign(record, Object.fromEntries(news), { updated: new Date() });
  plan(entry);
}

function newRecord({ id, dttobj, sessionName }: Session): SessionRecord {
  return {
    sessionID: id,
    buildVersion: state.info?.buildVersion,
    start: dttobj.started,
    updated: new Date(),
    ...(sessionName && { sessionName }),
  };
}

/** Changes that come before their record is written leave with it. */
function plan(entry: Entry): void {
  if (!changed.size) void fileWork.run(writeChanged);
  changed.add(entry);
}

async function writeChanged(): Promise<void> {
  const all = [...changed];
  changed.clear();
  for (const entry of all) {
    try {
      await write(entry);
    } catch (error) {
      warn(failureText(error), 'App.DTT.updateSessionInfo');
    }
  }
}

async function write(entry: Entry): Promise<void> {
  const files = processFiles();
  if (!files?.overwrite) throw new Error('There is no disk for the index of traces');
  const file = indexFile(state.info?.workerIdx);
  const place = placeOf(files, file);
  const slot = slotOf(entry.record);
  if (index?.place !== place) {
    const slots = await doing(`getting DTT index file size (${place})`, slotsIn(files, file));
    index = { place, slots };
  }
  entry.slot ??= index.slots++;
  await doing(`writing DTT index file (${place})`, files.overwrite(file, slot, entry.slot * slotSize));
}

async function slotsIn({ storage }: FS, file: FileRef): Promise<number> {
  try {
    return Math.ceil((await storage.fileLength(file)) / slotSize);
  } catch (error) {
    if (isMissing(error)) return 0;
    throw error;
  }
}

/** Takes part in a purge: `moved` names the new place of every slot that stays. */
export function slotsMoved(moved: Map<number, number>): void {
  if (index) index.slots = moved.size;
  for (const [id, entry] of entries) {
    if (entry.slot === undefined) continue;
    entry.slot = moved.get(entry.slot);
    if (entry.slot !== undefined) continue;
    entries.delete(id);
    changed.delete(entry);
  }
}
