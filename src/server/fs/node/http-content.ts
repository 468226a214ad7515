import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { utf8 } from '../../../shared/bytes.ts';
import type { Field } from '../../../shared/files/request-plan.ts';
import { generateUID36 } from '../../../shared/ids.ts';

/** What a request sends, in pieces, so that its progress can be told and no file has to fit into memory. */
export interface HttpContent {
  type?: string;
  length: number;
  pieces(): AsyncIterable<Uint8Array>;
}

const pieceSize = 65_536;

export function wholeContent(body: string | Uint8Array, type?: string): HttpContent {
  const bytes = typeof body === 'string' ? utf8(body) : body;
  return {
    ...(type && { type }),
    length: bytes.length,
    async *pieces() {
      for (let at = 0; at < bytes.length; at += pieceSize) yield bytes.subarray(at, at + pieceSize);
    },
  };
}

export interface FilePart {
  path: string;
  field: string;
  fileName: string;
  type: string;
}

/** A multipart form of text fields and at most one file. */
export async function formContent(fields: Field[], file?: FilePart): Promise<HttpContent> {
  const boundary = `form-${generateUID36()}`;
  const type = `multipart/form-data; boundary=${boundary}`;
  const part = (name: string, rest = ''): string =>
    `--${boundary}\r\nContent-Disposition: form-data; name="${quoted(name)}"${rest}\r\n\r\n`;
  let head = fields.map(([name, value]) => `${part(name)}${value}\r\n`).join('');
  if (!file) return wholeContent(`${head}--${boundary}--\r\n`, type);

  const { path, field, fileName } = file;
  head += part(
    field,
    `; filename="${quoted(fileName)}"\r\nContent-Type: ${file.type.replace(/[\r\n]/g, '')}`,
  );
  const start = utf8(head);
  const end = utf8(`\r\n--${boundary}--\r\n`);
  const { size } = await stat(path);
  return {
    type,
    length: start.length + size + end.length,
    async *pieces() {
      yield start;
      let left = size;
      for await (const piece of createReadStream(path)) {
        left -= (piece as Buffer).length;
        if (left < 0) break;
        yield piece as Buffer;
      }
      if (left) throw new Error('The file changed while it was sent');
      yield end;
    },
  };
}

/** A name as it stands in a part's header, where a quote or a line break would end it. */
const quoted = (name: string): string =>
  name.replace(
    /["\r\n]/g,
    (character) => `%${character.charCodeAt(0).toString(16).toUpperCase().padStart(2, '0')}`,
  );
