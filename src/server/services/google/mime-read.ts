import type { Recipient } from './mime-write.ts';

/** What the mail service tells of a message, read into what a message shows. Pure. */

export interface Header {
  name: string;
  value: string;
}

export interface Part {
  mimeType?: string;
  filename?: string;
  headers?: Header[];
  body?: { attachmentId?: string; data?: string };
  parts?: Part[];
}

export interface ReadAttachment {
  inline: boolean;
  id: string;
  fileName: string | undefined;
  headers: Header[] | undefined;
  mimeType: string | undefined;
  /** By which the HTML text names an inline one. */
  contentId?: string;
}

const headerOf = (headers: Header[] | undefined, wanted: string): string | undefined =>
  headers?.find(({ name }) => name.toLowerCase() === wanted)?.value;

/** A recipient as a header has it: "name <address>", or the address alone. */
function recipientOf(text: string): Recipient {
  const [start, end] = [text.lastIndexOf('<'), text.lastIndexOf('>')];
  if (start < 0) return { name: text.trim(), address: text.trim() };
  const address = text.slice(start + 1, end < start ? undefined : end);
  const name = text.replace(address, () => '').replace(/[<>]/g, '');
  return { name: name.trim(), address };
}

export interface ReadHeaders {
  from?: string;
  fromName?: string;
  to: Recipient[];
  cc: Recipient[];
  bcc: Recipient[];
  subject?: string;
  date?: Date;
}

export function readHeaders(headers: Header[]): ReadHeaders {
  const read: ReadHeaders = { to: [], cc: [], bcc: [] };
  for (const { name, value } of headers) {
    const field = name.toLowerCase();
    if (field === 'from') {
      const { name: fromName, address: from } = recipientOf(value);
      Object.assign(read, { from, fromName });
    } else if (field === 'to' || field === 'cc' || field === 'bcc') {
      read[field].push(...value.split(',').map(recipientOf));
    } else if (field === 'subject') read.subject = value;
    else if (field === 'date') read.date = new Date(value);
  }
  return read;
}

export const bytesOf = (base64url: string): Buffer => Buffer.from(base64url, 'base64url');

export interface ReadContent {
  body?: string;
  htmlBody?: string;
  attachments: ReadAttachment[];
}

/** Walks through the parts, those of each level before the ones within them. A later text takes the place of an earlier. */
export function readContent(payload: Part): ReadContent {
  const read: ReadContent = { attachments: [] };
  const waiting = [payload];
  for (const part of waiting) {
    waiting.push(...(part.parts ?? []));
    const { mimeType, headers, body } = part;
    if (body?.attachmentId) read.attachments.push(attachmentOf(part, body.attachmentId));
    else if (body?.data && mimeType === 'text/plain') read.body = bytesOf(body.data).toString();
    else if (body?.data && mimeType === 'text/html') {
      const charset = /charset="?([a-z\d-]+)/i.exec(headerOf(headers, 'content-type') ?? '')?.[1] ?? 'utf-8';
      read.htmlBody = `<meta charset="${charset}">\n${bytesOf(body.data).toString()}`;
    }
  }
  return read;
}

function attachmentOf({ filename, headers, mimeType }: Part, id: string): ReadAttachment {
  const contentId = mimeType?.includes('image') ? headerOf(headers, 'content-id')?.slice(1, -1) : undefined;
  const inline = contentId !== undefined;
  return { inline, id, fileName: filename, headers, mimeType, ...(inline ? { contentId } : {}) };
}

/** Puts an image into the HTML text that names it. */
export function withImage(html: string, contentId: string, base64url: string): string {
  const image = bytesOf(base64url).toString('base64');
  return html.replace(`src="cid:${contentId}"`, () => `src="data:image/png;base64,${image}"`);
}
