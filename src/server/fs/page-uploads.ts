import { generateUID36 } from '../../shared/ids.ts';
import { beginsRight, uploadEnding, uploadFaults } from '../../shared/files/media-types.ts';
import { later } from '../core/process/turns.ts';
import { receive } from '../core/requests/rest.ts';
import type { Session } from '../core/session/session.ts';
import type { File } from './file.ts';
import type { FS } from './fs.ts';

/** A file as the page has it. */
export interface PageFile {
  readonly name: string;
  readonly type: string;
  slice(start: number, end: number): { arrayBuffer(): Promise<ArrayBuffer> };
}

/**
 * Takes files that widgets of the same page send. What the host does with those from other pages happens here: they go to the
 * app's own files, and stay when somebody waits for them. Gives the text of the answer.
 */
export async function takeFiles(
  session: Session,
  query: Readonly<Record<string, string>>,
  sent: readonly PageFile[],
): Promise<string> {
  const fs = session.fs as unknown as FS;
  const files: File[] = [];
  let isTaken = false;
  try {
    await fs.perform('mkDir', fs.directory('uploaded'));
    for (const one of sent) await keep(fs, one, files);
    const { code, text = '', taken, deliver } = receive(session, query, files)!;
    if (code >= 400) throw new Error(text);
    isTaken = taken;
    if (deliver) later(session, deliver);
    return text;
  } finally {
    if (!isTaken) for (const file of files) await fs.perform('deleteFile', file);
  }
}

async function keep(fs: FS, sent: PageFile, files: File[]): Promise<void> {
  const ending = uploadEnding(sent.name, sent.type);
  if (!ending) throw new Error(uploadFaults.type);
  const firstBytes = await sent.slice(0, 1024).arrayBuffer();
  if (!beginsRight(ending, new Uint8Array(firstBytes))) throw new Error(uploadFaults.content);
  const file = fs.file(`uploaded/${generateUID36()}.${ending}`);
  await fs.perform('createFile', file);
  files.push(file);
  await fs.perform('write', file, sent);
  await fs.perform('close', file);
  file._publicUrl ??= await fs.perform('getFilePublicUrl', file); // a phone knows none before the file is there
  file.originalName = sent.name;
}
