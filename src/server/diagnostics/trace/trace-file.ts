import { utf8 } from '../../../shared/bytes.ts';
import { fileRef, type FileRef } from '../../../shared/files/contract.ts';
import { host } from '../../core/host.ts';
import { processFiles } from '../process.ts';
import { fileWork, placeOf, warn } from './file-work.ts';
import type { Delivery } from './types.ts';

/** The file of a session's trace: deliveries as JSON texts, each with a comma behind it. */

/** Callers may choose the id of a session, so it may hold what a file's name must not. */
export const traceFile = (sid: string): FileRef =>
  fileRef('private', `log/dtt_${encodeURIComponent(sid)}.json`);

export function appendToTraceFile(sid: string, delivery: Delivery): void {
  const bytes = utf8(`${JSON.stringify(delivery)},`);
  fileWork
    .run(async () => {
      const files = processFiles();
      if (!files?.appendWhole) throw new Error('There is no disk for traces');
      await files.appendWhole(traceFile(sid), bytes); // half an entry would make the whole file unreadable
    })
    .catch((error: unknown) =>
      warn(`Error while appending DTT item to session file: ${String(error)}`, 'App.DTT.addItem'),
    );
}

/** Sends a session's whole trace file to the parent process; the file stays. */
export function sendTraceFile(sid: string): void {
  void fileWork.run(async () => {
    const files = processFiles();
    const file = traceFile(sid);
    if (!files || !(await files.perform('fileExists', file))) return;
    try {
      const text = await files.storage.readAll(file);
      host.send({ type: 'dtt', sid, content: `[${text.slice(0, -1)}]` });
    } catch (error) {
      warn(`Error while reading DTT file ${placeOf(files, file)}: ${String(error)}`, 'DTT.sendTraceFile');
    }
  });
}
