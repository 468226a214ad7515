import { writeFile, type FileEntry } from '../files/entries.ts';
import { phone } from './host.ts';

/** What lies on the phone itself: only the launcher's web view finds it, and an iPhone has a scheme of its own for it. */
export const isOwnAddress = (url: string): boolean => url.startsWith(`${location.origin}/`);

/** Loads what an address names into a file. */
export async function download(url: string, to: FileEntry): Promise<void> {
  if (!isOwnAddress(url)) return phone.transfer.download(url, to);
  const response = await fetch(url);
  if (!response.ok) throw new Error('FILE_NOT_FOUND_ERR');
  await writeFile(to, await response.blob());
}
