import { fromBase64, fromHex, toBase64, toHex } from './bytes.ts';

/**
 * Unique ids in three forms of the same 16 random bytes. They come from the host's secure random source, since some
 * of them are secrets: whoever knows a connection token may join its session.
 */

/** Bytes that are fetched at a time: each call costs as much as many of them. */
const stock = new Uint8Array(4096);
let used = stock.length;

/** Each byte is given once, and is gone from the stock then. */
function random16(): Uint8Array<ArrayBuffer> {
  if (used === stock.length) {
    crypto.getRandomValues(stock);
    used = 0;
  }
  const bytes = stock.slice(used, used + 16);
  stock.fill(0, used, (used += 16));
  return bytes;
}

/** Standard Base64 of 16 random bytes, 24 characters. */
export const generateUID24 = (): string => toBase64(random16());

/** A random GUID in lower case, 36 characters. */
export function generateUID36(): string {
  const bytes = random16();
  bytes[6] = 0x40 | (bytes[6]! & 0x0f);
  bytes[8] = 0x80 | (bytes[8]! & 0x3f);
  return guidOf(bytes);
}

/** A random document key, 20 characters. */
export const generateUID20 = (): string => UID36ToUID20(generateUID36());

export const UID36ToUID24 = (uid36: string): string => toBase64(bytesOf(uid36));
export const UID24ToUID36 = (uid24: string): string => guidOf(fromBase64(uid24));

export function UID36ToUID20(uid36: string): string {
  const bytes = guidOrder(bytesOf(uid36));
  const characters: string[] = [];
  for (let word = 0; word < 4; word++) encode85(bytes, characters, word);
  return characters.join('');
}

export function UID20ToUID36(uid20: string): string {
  const bytes = new Uint8Array(16);
  for (let word = 0; word < 4; word++) decode85(uid20, bytes, word);
  return guidOf(guidOrder(bytes));
}

/** Writes the four bytes of a word as five characters, the least significant digit first. */
export function encode85(dataIn: ArrayLike<number>, dataOut: string[], word: number): void {
  let value = 0;
  for (let i = 3; i >= 0; i--) value = value * 256 + (dataIn[word * 4 + i]! & 0xff);
  for (let i = 0; i < 5; i++) {
    dataOut[word * 5 + i] = String.fromCharCode((value % 85) + 40);
    value = Math.floor(value / 85);
  }
}

/** Reads the five characters of a word back into its four bytes. */
export function decode85(dataIn: ArrayLike<string>, dataOut: Uint8Array | number[], word: number): void {
  let value = 0;
  for (let i = 4; i >= 0; i--) value = value * 85 + (dataIn[word * 5 + i]!.charCodeAt(0) - 40);
  for (let i = 0; i < 4; i++) {
    dataOut[word * 4 + i] = value % 256;
    value = Math.floor(value / 256);
  }
}

const bytesOf = (uid36: string): Uint8Array<ArrayBuffer> => fromHex(uid36.replaceAll('-', ''));

const guidOf = (bytes: Uint8Array): string =>
  toHex(bytes).replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5');

/** Turns text order into the byte order of the GUID structure, and back. */
function guidOrder(bytes: Uint8Array): Uint8Array {
  const places = [3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15];
  return Uint8Array.from(places, (place) => bytes[place]!);
}

/** Ids and tokens are keys to a session: the lines of a log name only their beginning. */
export const brief = (id: unknown): string => (typeof id === 'string' ? `${id.slice(0, 6)}...` : typeof id);
