import { ask, written, type FileEntry, type FileWriter } from '../files/entries.ts';
import { phone } from './host.ts';

/** Loads what an address names into a file. Only the launcher's own web view finds what lies on the phone itself. */
export async function download(url: string, to: FileEntry): Promise<void> {
  if (!url.startsWith(`${location.origin}/`)) return phone.transfer.download(url, to);
  const response = await fetch(url);
  if (!response.ok) throw new Error('FILE_NOT_FOUND_ERR');
  const content = await response.blob();
  const writer = await ask<FileWriter>((ok, fail) => to.createWriter(ok, fail));
  await written(writer, () => writer.truncate(0));
  await written(writer, () => writer.write(content));
}
