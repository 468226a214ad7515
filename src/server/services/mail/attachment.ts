import { readFileSync } from 'node:fs';
import path from 'node:path';
import { failureText } from '../../../shared/failure-text.ts';
import { File } from '../../fs/file.ts';
import { patience } from '../rest.ts';
import type { Attachment } from './record.ts';

/** The mail services take no mail above this size. */
const mostMegabytes = 30;

/** Content that is found at an address. */
export interface LinkedContent {
  url: string;
  fileName?: string;
}

export interface AttachedContent {
  bytes: Buffer;
  /** As the place says that it comes from. */
  type?: string | undefined;
}

/**
 * Reads a file of the app, at once, so that a mail that is sent on the next line has it; or fetches what is found at an
 * address.
 */
export function contentOf(source: File | LinkedContent): AttachedContent | Promise<AttachedContent> {
  if (typeof source !== 'object' || !source)
    throw new Error("Invalid param: it's must be a file or anobject");
  if (!(source instanceof File)) {
    if (!source.url) throw new Error('Missing URL Parameter');
    return linkedContent(source);
  }
  const place = source.fs.fullPathOf?.(source);
  if (!place) throw new Error('Invalid file path');
  return { bytes: readFileSync(place) };
}

async function linkedContent({ url }: LinkedContent): Promise<AttachedContent> {
  let response: Response;
  try {
    response = await fetch(url, { redirect: 'manual', signal: AbortSignal.timeout(patience) });
    if (response.status === 200) {
      const type = response.headers.get('content-type') ?? undefined;
      return { bytes: await allOf(response), type };
    }
  } catch (error) {
    throw new Error(`Error during request:${failureText(error)}`, { cause: error });
  }
  await response.body?.cancel();
  throw new Error(`Error during request, status code:${response.status}`);
}

async function allOf({ body }: Response): Promise<Buffer> {
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of body ?? []) {
    size += piece.length;
    if (size > mostMegabytes * 2 ** 20) throw new Error(`More than ${mostMegabytes} MB can't be attached`);
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

/** The name that an attachment bears, unless the source has another. */
export function nameOf(source: File | LinkedContent): string {
  const place = source instanceof File ? source.path : source.url;
  return ('fileName' in source && source.fileName) || place.slice(place.lastIndexOf('/') + 1);
}

export function attachment(
  source: File | LinkedContent,
  content: Buffer,
  inline?: boolean,
  type?: string,
): Attachment {
  const filename = nameOf(source);
  const file = { filename, content: content.toString('base64') };
  if (!inline) return { ...file, type: type || 'application/octet-stream', disposition: 'attachment' };
  const image = `image/${path.extname(filename).slice(1)}`;
  return { ...file, type: type || image, disposition: 'inline', content_id: filename };
}
