import { fileRef, type FileOperations, type FileRef, type StoredRef } from './contract.ts';
import { LineSplitter } from './lines.ts';
import { besidePath, lastSegment } from './paths.ts';
import { unfinishedName } from './unfinished.ts';

/** Work on whole files over any storage, piece by piece, so that no single operation carries more. */
export const pieceSize = 262_144;

type Reading = Pick<FileOperations, 'read'>;

/** The pieces of an opened file, to its end. */
export async function* piecesOf(storage: Reading, file: FileRef): AsyncGenerator<Uint8Array, void> {
  for (let at = 0; ; at += pieceSize) {
    const piece = await storage.read(file, pieceSize, at).catch((error: Error) => {
      if (error.message !== 'File EOF') throw error;
    });
    if (!piece?.length) return;
    yield piece;
    if (piece.length < pieceSize) return;
  }
}

/** Does something with an opened file and closes it; the first error counts. */
export async function closing<T>(storage: FileOperations, file: FileRef, work: () => Promise<T>): Promise<T> {
  let result: T;
  try {
    result = await work();
  } catch (error) {
    await storage.close(file).catch(() => {}); // the first error is the one that matters
    throw error;
  }
  await storage.close(file);
  return result;
}

/** Opens a file, hands its pieces to the work and closes it. */
export async function withOpen<T>(
  storage: FileOperations,
  file: FileRef,
  work: (pieces: AsyncGenerator<Uint8Array, void>) => Promise<T>,
): Promise<T> {
  await storage.openFile(file);
  return closing(storage, file, () => work(piecesOf(storage, file)));
}

/** Reads an opened file line by line, without the line feeds, until its end or until `stopLines`. */
export async function readLines(
  storage: Reading,
  file: FileRef,
  onLine: (line: string, isEnded: boolean) => void,
): Promise<void> {
  readingOf(file).isStopped = false;
  const lines = new LineSplitter(file.encoding);
  for await (const piece of piecesOf(storage, file)) {
    for (const line of lines.add(piece)) {
      if (isStopped(file)) return;
      onLine(line, true);
    }
  }
  const last = lines.rest();
  if (last !== undefined && !isStopped(file)) onLine(last, false);
}

const readingOf = (file: FileRef): { isStopped?: boolean } => file.handle;

export function stopLines(file: FileRef): void {
  readingOf(file).isStopped = true;
}
/** Somebody has stopped the reading of lines. */
export const isStopped = (file: FileRef): boolean => Boolean(readingOf(file).isStopped);

/** Gives a file new content. It is written beside the old one and takes its place when it is whole. */
export async function replaceContent(
  storage: FileOperations,
  file: FileRef,
  pieces: AsyncIterable<Uint8Array> | Iterable<Uint8Array>,
): Promise<void> {
  const beside = fileRef(file.type, besidePath(file.path, unfinishedName()));
  try {
    await storage.createFile(beside);
    await closing(storage, beside, async () => {
      for await (const piece of pieces) await storage.write(beside, piece);
    });
    await storage.renameObject(beside, lastSegment(file.path));
  } catch (error) {
    await storage.deleteFile(beside).catch(() => {}); // it may never have been made
    throw error;
  }
}

/** Copies a file into a file of any storage. */
export async function put(storage: FileOperations, file: FileRef, destination?: StoredRef): Promise<void> {
  if (!destination) throw new Error('Destination file cannot be null');
  await withOpen(storage, file, (pieces) => replaceContent(destination.fs.storage, destination, pieces));
}
