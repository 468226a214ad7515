import { run } from '../../../shared/coroutine.ts';
import { isMissing } from '../../../shared/files/contract.ts';
import { lastSegment } from '../../../shared/files/paths.ts';
import { Queue } from '../../../shared/queue.ts';
import type { Directory } from '../../fs/directory.ts';
import type { Analytics } from './analytics.ts';
import { cmds } from './commands.ts';
import { closedName, isClosed, isOpen } from './files.ts';
import { report } from './report.ts';
import { fileIn } from './saving.ts';

/** The road of closed files to the analytics server: one cycle at a time in the process, one file after another. */

const cycles = new Queue();
let isPlanned = false;

/** An answer that takes longer would hold up all files behind. */
const patience = 120_000;

/** Uploads the closed files, behind a cycle that runs. One that waits already will find them too. */
export function planUpload(analytics: Analytics, dir: Directory, openFor: number): void {
  if (isPlanned) return;
  isPlanned = true;
  cycles
    .run(() => {
      isPlanned = false;
      return upload(analytics, dir, openFor);
    })
    .catch((error: unknown) => report('sendData', error));
}

async function upload(analytics: Analytics, dir: Directory, openFor: number): Promise<void> {
  const entries = await dir.fs.storage.readDirectory(dir);
  const names = entries.filter(({ type }) => type === 'file').map(({ path }) => lastSegment(path));
  for (const name of names) if (!isClosed(name)) await closeOld(dir, name, openFor);
  for (const name of names.toReversed()) if (isClosed(name)) await sendFile(analytics, dir, name);
}

/** Closes a file that no session has changed for long; the next cycle uploads it. */
async function closeOld(dir: Directory, name: string, openFor: number): Promise<void> {
  const { storage } = dir.fs;
  const file = fileIn(dir, name);
  try {
    const changed = await storage.fileDateTime(file);
    if (Date.now() - changed.getTime() <= openFor) return;
  } catch (error) {
    // A save that runs may have renamed it since the listing.
    if (!isMissing(error)) report('sendData', error);
    return;
  }
  if (isOpen(name)) {
    await storage.renameObject(file, closedName(name)).catch((error: unknown) => report('save', error));
  }
}

/** Sends a file, and deletes it when the server has it. Otherwise it stays for a later cycle. */
async function sendFile(analytics: Analytics, dir: Directory, name: string): Promise<void> {
  const { storage } = dir.fs;
  const file = fileIn(dir, name);
  try {
    const data = read(await storage.readAll(file));
    if (!data || (await isAccepted(analytics, data))) await storage.deleteFile(file);
  } catch (error) {
    report('sendData', error);
  }
}

function read(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const isAccepted = (analytics: Analytics, data: unknown): Promise<boolean> =>
  new Promise((resolve) => {
    const request = analytics.postRequest({ cmd: cmds.send, data, timeOut: patience });
    run(request, (answer, error) => resolve(!error && Boolean(answer)));
  });
