import type { DropzoneFile } from 'dropzone';
import type { DropFileInfo, DropSuccess } from '../../../shared/widgets/wrappers/drop-zone.ts';

/** What the server side hears of files. Pure. */

/** The value list of the states has this one with a capital letter. */
const states: Readonly<Record<string, string>> = { uploading: 'Uploading' };

export function fileInfo(file: DropzoneFile, id: number): DropFileInfo {
  const { name, size, type, lastModified, accepted, processing, status, width, height } = file;
  return {
    id,
    name,
    size,
    type,
    ...(lastModified && { lastModifiedDate: new Date(lastModified).toISOString() }),
    accepted: Boolean(accepted),
    processing: Boolean(processing),
    status: states[status] ?? status,
    ...(width && { width }),
    ...(height && { height }),
  };
}

interface StoredFile {
  path?: string;
  _path?: string;
  _publicUrl?: string;
}

/**
 * Where the server has stored a file. The running app answers with a list of what it got, in the order of the request; any
 * other answer goes on as it is.
 * @param place the file's own place among those of the request
 */
export function storedAt(answer: unknown, place: number): Partial<DropSuccess> {
  const list = typeof answer === 'string' ? parsed(answer) : answer;
  const stored = Array.isArray(list) ? ((list[place] ?? list[0]) as StoredFile | undefined) : undefined;
  if (typeof stored !== 'object' || stored === null) return { serverResponse: answer };
  const { path = stored._path, _publicUrl: publicUrl } = stored;
  return { ...(path !== undefined && { path }), ...(publicUrl !== undefined && { publicUrl }) };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined; // it is told as the text that it is
  }
}

/** Keeps the progress of uploads from being told with every packet: the end always is, all else twice a second at most. */
export function progressFilter(): (progress: number, now: number) => boolean {
  let last = -Infinity;
  return (progress, now) => {
    if (progress !== 100 && now - last <= 500) return false;
    last = now;
    return true;
  };
}
