import { readFileSync } from 'node:fs';
import path from 'node:path';
import { File } from '../../fs/file.ts';
import { failureText } from '../failure-text.ts';
import type { Attachment } from './record.ts';

/** Content that is found at an address. */
export interface LinkedContent {
  url: string;
  fileName?: string;
}

/** Reads a file of the app; at once, so that a mail that is sent on the next line has it. */
export function fileContent(file: File): Buffer {
  const place = file.fs.fullPathOf?.(file);
  if (!place) throw new Error('Invalid file path');
  return readFileSync(place);
}

export async function linkedContent({ url }: LinkedContent): Promise<Buffer> {
  let response: Response;
  try {
    response = await fetch(url, { redirect: 'manual' });
    if (response.status === 200) return Buffer.from(await response.arrayBuffer());
  } catch (error) {
    throw new Error(`Error during request:${failureText(error)}`, { cause: error });
  }
  await response.body?.cancel();
  throw new Error(`Error during request, status code:${response.status}`);
}

export function attachment(
  source: File | LinkedContent,
  content: Buffer,
  inline?: boolean,
  type?: string,
): Attachment {
  const place = source instanceof File ? source.path : source.url;
  const filename = ('fileName' in source && source.fileName) || place.slice(place.lastIndexOf('/') + 1);
  const file = { filename, content: content.toString('base64') };
  if (!inline) return { ...file, type: type || 'application/octet-stream', disposition: 'attachment' };
  const image = `image/${path.extname(filename).slice(1)}`;
  return { ...file, type: type || image, disposition: 'inline', content_id: filename };
}
