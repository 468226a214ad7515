import fs from 'node:fs';
import path from 'node:path';
import { codeOf } from './failure.ts';

/** Makes the app's own folders. It reads its shipped files below them, so those appear there as a link. */
export function makeFolders(folder: string, www: string): void {
  fs.mkdirSync(folder, { recursive: true, mode: 0o700 });
  for (const kind of ['private/log', 'blobs', 'temp', 'uploaded']) {
    fs.mkdirSync(path.join(folder, 'files', kind), { recursive: true });
  }
  // What comes with the app stands among what its users upload.
  const given = path.join(www, 'uploaded');
  if (fs.existsSync(given)) {
    fs.cpSync(given, path.join(folder, 'files', 'uploaded'), { recursive: true, force: false });
  }
  const link = path.join(folder, 'resources');
  const shipped = path.join(www, 'resources');
  try {
    if (fs.readlinkSync(link) === shipped) return;
    fs.unlinkSync(link);
  } catch (error) {
    // A folder of the owner's own stays.
    if (codeOf(error) === 'EINVAL') return;
    if (codeOf(error) !== 'ENOENT') throw error;
  }
  fs.symlinkSync(shipped, link, 'junction');
}
