import { link, open, unlink } from 'node:fs/promises';
import { settled, type Waiting } from '../../shared/coroutine.ts';
import type { RequestInfo } from '../../shared/wire/request-info.ts';
import type { Session } from '../../server/core/session/session.ts';
import type { File } from '../../server/fs/file.ts';
import { countTry, isTooMuch } from './pace.ts';

/** Phones draw the names themselves: anybody may send a picture, but none can take another's place. */
const fileName = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\.jpg$/;
const mostBytes = 15 * 1024 * 1024;

/** The host removes the file that it has stored, unless it has got its new name here. */
export function* takePhoto(app: Session, { query = {}, files = [] }: RequestInfo): Waiting<void> {
  const { CMD, fn = '' } = query;
  const [file] = files as unknown as File[];
  if (CMD !== 'photo' || !fileName.test(fn) || files.length !== 1) {
    return app.sendResponse(400, 'Only photos are taken here.');
  }
  app.sendResponse(...(yield* keep(app, file!, fn, 'photo')));
}

/** What can't stay is removed here: the upload has its answer already. */
export function* takeUpload(app: Session, photo: File, name: string): Waiting<number> {
  const [code] = yield* keep(app, photo, name, 'upload');
  if (code !== 200) yield* photo.remove();
  return code;
}

function* keep(
  app: Session,
  file: File,
  name: string,
  pace: 'photo' | 'upload',
): Waiting<[code: number, reason?: string]> {
  if (isTooMuch(app, pace)) return [429, 'Too many photos. Try again later.'];
  countTry(app, pace);
  const from = yield* file._getFullPath();
  const to = yield* (app.fs!.file(`uploaded/${name}`) as unknown as File)._getFullPath();
  if (!from || !to) throw new Error('An uploaded file has no place');
  if (!(yield* settled(isPhoto(from)))) return [415, 'This is no photo.'];
  if (!(yield* settled(give(from, to)))) return [409, 'This photo is there already.'];
  return [200];
}

async function isPhoto(path: string): Promise<boolean> {
  const handle = await open(path);
  try {
    const { buffer } = await handle.read(Buffer.alloc(3), 0, 3, 0);
    const { size } = await handle.stat();
    return buffer.toString('hex') === 'ffd8ff' && size <= mostBytes;
  } finally {
    await handle.close();
  }
}

/** Gives the file its name; false when another one has it. A link never replaces a file, a renamed file does. */
async function give(from: string, to: string): Promise<boolean> {
  try {
    await link(from, to);
  } catch (error) {
    if ((error as { code?: string }).code === 'EEXIST') return false;
    throw error;
  }
  await unlink(from);
  return true;
}
