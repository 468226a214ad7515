import { writeFile, type FileEntry } from '../files/entries.ts';
import { phone } from './host.ts';

/** Loads what an address names into a file. Only the launcher's own web view finds what lies on the phone itself. */
export async function download(url: string, to: FileEntry): Promise<void> {
  if (!url.startsWith(`${location.origin}/`)) return phone.transfer.download(url, to);
  const response = await fetch(url);
  if (!response.ok) throw new Error('FILE_NOT_FOUND_ERR');
  await writeFile(to, await response.blob());
}
