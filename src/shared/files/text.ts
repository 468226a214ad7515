import { bytesToCharacters, charactersToBytes, fromBase64, toBase64, utf8 } from '../bytes.ts';
import type { ByteBuffer } from './contract.ts';

/** Text in a file's encoding, the same way on every storage. */

type Encoding = 'utf-8' | 'characters' | 'utf-16le' | 'base64';

const encodings: Record<string, Encoding> = {
  'utf-8': 'utf-8',
  utf8: 'utf-8',
  ascii: 'characters',
  latin1: 'characters',
  binary: 'characters',
  ucs2: 'utf-16le',
  'ucs-2': 'utf-16le',
  utf16le: 'utf-16le',
  'utf-16le': 'utf-16le',
  base64: 'base64',
};

const encodingOf = (name: string | null | undefined): Encoding | undefined =>
  encodings[(name || 'utf-8').toLowerCase()];

/** True when a character takes two bytes. */
export const isWide = (encoding: string | null | undefined): boolean => encodingOf(encoding) === 'utf-16le';

/** Reads bytes as text, without a byte-order mark. A name that the host does not know counts as UTF-8. */
export function decodeText(bytes: Uint8Array, encoding?: string | null): string {
  const known = encodingOf(encoding);
  if (known === 'characters') return bytesToCharacters(bytes);
  if (known === 'base64') return toBase64(bytes);
  return decoderOf(known ?? encoding!).decode(bytes);
}

function decoderOf(label: string): TextDecoder {
  try {
    return new TextDecoder(label);
  } catch {
    return new TextDecoder();
  }
}

export function encodeText(text: string, encoding?: string | null): Uint8Array<ArrayBuffer> {
  const known = encodingOf(encoding);
  if (!known) throw new Error(`Text cannot be written in the encoding ${encoding}`);
  if (known === 'characters') return charactersToBytes(text);
  if (known === 'base64') return fromBase64(text);
  if (known === 'utf-8') return utf8(text);
  const bytes = new Uint8Array(text.length * 2);
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i);
    bytes[i * 2] = code & 0xff;
    bytes[i * 2 + 1] = code >> 8;
  }
  return bytes;
}

export const isBytes = (value: unknown): value is ByteBuffer =>
  value instanceof ArrayBuffer || ArrayBuffer.isView(value);

/** The bytes of any byte buffer, not copied. */
export const asBytes = (buffer: ByteBuffer): Uint8Array<ArrayBuffer> =>
  buffer instanceof ArrayBuffer
    ? new Uint8Array(buffer)
    : new Uint8Array(buffer.buffer as ArrayBuffer, buffer.byteOffset, buffer.byteLength);

/** Joins pieces into one buffer of exactly their bytes. */
export function joinBytes(pieces: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(pieces.reduce((length, piece) => length + piece.length, 0));
  let at = 0;
  for (const piece of pieces) {
    whole.set(piece, at);
    at += piece.length;
  }
  return whole;
}

/**
 * What a write stores: a text whole, in the file's encoding; of a byte buffer the asked part; of anything else its JSON
 * text.
 */
export function bytesToWrite(
  data: unknown,
  encoding?: string | null,
  offset?: number | null,
  size?: number | null,
): Uint8Array<ArrayBuffer> {
  if (!isBytes(data)) return encodeText(typeof data === 'string' ? data : JSON.stringify(data), encoding);
  const from = Math.max(offset ?? 0, 0);
  return asBytes(data).subarray(from, size == null ? undefined : from + size);
}
