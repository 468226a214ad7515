import { createHash } from 'node:crypto';
import { createReadStream, type Stats } from 'node:fs';
import fs from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';
import { mediaOf } from '../../shared/files/media-types.ts';
import { codeOf } from '../failure.ts';

/** Larger files are read from the disk each time and sent as they are. */
const keptBytes = 8 * 1024 * 1024;

export interface Found {
  file: string;
  stats: Stats;
  /** The first part of its place below the root; the file's own name when it lies there. */
  folder: string;
}

type Encoding = 'br' | 'gzip' | 'identity';

interface Kept {
  stamp: string;
  tag: string;
  bodies: Map<Encoding, Promise<Buffer>>;
}

const compress = {
  br: (bytes: Buffer) =>
    promisify(brotliCompress)(bytes, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }) as Promise<Buffer>,
  gzip: (bytes: Buffer) => promisify(gzip)(bytes, { level: 9 }) as Promise<Buffer>,
};

/** The files below one folder, streamed from the disk. Of a program's own files, texts are compressed once and kept. */
export class Files {
  readonly #root: string;
  readonly #keep: boolean;
  readonly #kept = new Map<string, Kept>();

  constructor(root: string, keep: boolean) {
    this.#root = root;
    this.#keep = keep;
  }

  /**
   * The file that an address names, if there is one. Links and other spellings of a name are resolved first, so that
   * its folder is told by its true name.
   */
  async find(address: string): Promise<Found | undefined> {
    let name: string;
    try {
      name = decodeURIComponent(address);
    } catch {
      return undefined;
    }
    if (/(^|\/)\.|[\\\0:]/.test(name)) return undefined;
    try {
      const root = await fs.realpath(this.#root);
      const file = await fs.realpath(path.join(root, name));
      const place = path.relative(root, file);
      if (place.startsWith('..') || path.isAbsolute(place)) return undefined;
      const stats = await fs.stat(file);
      return stats.isFile() ? { file, stats, folder: place.split(path.sep)[0]!.toLowerCase() } : undefined;
    } catch (error) {
      if (['ENOENT', 'ENOTDIR', 'ENAMETOOLONG'].includes(codeOf(error) ?? '')) return undefined;
      throw error;
    }
  }

  async send(request: IncomingMessage, response: ServerResponse, found: Found): Promise<void> {
    const media = mediaOf(found.file);
    response.setHeader('Content-Type', media.type);
    if (this.#keep && media.text && found.stats.size <= keptBytes) {
      await this.#sendKept(request, response, found);
    } else {
      await sendStream(request, response, found);
    }
  }

  async #sendKept(request: IncomingMessage, response: ServerResponse, { file, stats }: Found): Promise<void> {
    const stamp = `${stats.mtimeMs}-${stats.size}`;
    let kept = this.#kept.get(file);
    if (kept?.stamp !== stamp) {
      const bytes = await fs.readFile(file);
      const tag = createHash('sha256').update(bytes).digest('base64url').slice(0, 16);
      kept = { stamp, tag, bodies: new Map([['identity', Promise.resolve(bytes)]]) };
      this.#kept.set(file, kept);
    }
    const encoding = acceptedEncoding(request);
    response.setHeader('Vary', 'Accept-Encoding');
    if (isUnchanged(request, response, `"${kept.tag}-${encoding}"`)) return;
    let body = kept.bodies.get(encoding);
    if (!body && encoding !== 'identity') {
      body = kept.bodies.get('identity')!.then(compress[encoding]);
      kept.bodies.set(encoding, body);
    }
    const bytes = await body!;
    if (encoding !== 'identity') response.setHeader('Content-Encoding', encoding);
    response.setHeader('Content-Length', bytes.length);
    response.end(request.method === 'HEAD' ? undefined : bytes);
  }
}

/** Players ask for parts of a film or recording, and some play nothing without getting them. */
async function sendStream(
  request: IncomingMessage,
  response: ServerResponse,
  { file, stats }: Found,
): Promise<void> {
  const { size, mtimeMs } = stats;
  response.setHeader('Accept-Ranges', 'bytes');
  if (isUnchanged(request, response, `"${size.toString(36)}-${Math.floor(mtimeMs).toString(36)}"`)) return;
  let start = 0;
  let end = size - 1;
  const range = /^bytes=(\d*)-(\d*)$/.exec(request.headers.range ?? '');
  if (range && (range[1] || range[2])) {
    if (!range[1]) start = Math.max(0, size - Number(range[2]));
    else {
      start = Number(range[1]);
      if (range[2]) end = Math.min(end, Number(range[2]));
    }
    if (start > end) {
      response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end();
      return;
    }
    response.statusCode = 206;
    response.setHeader('Content-Range', `bytes ${start}-${end}/${size}`);
  }
  response.setHeader('Content-Length', end - start + 1);
  if (request.method === 'HEAD' || !size) response.end();
  else await pipeline(createReadStream(file, { start, end }), response);
}

function acceptedEncoding({ headers }: IncomingMessage): Encoding {
  const accepted = headers['accept-encoding']?.toString() ?? '';
  return (
    (['br', 'gzip'] as const).find((encoding) => new RegExp(`\\b${encoding}\\b`).test(accepted)) ?? 'identity'
  );
}

function isUnchanged(request: IncomingMessage, response: ServerResponse, tag: string): boolean {
  response.setHeader('ETag', tag);
  if (!request.headers['if-none-match']?.includes(tag)) return false;
  response.writeHead(304).end();
  return true;
}
