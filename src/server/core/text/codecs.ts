import { fromBase64, fromHex, toBase64, toHex } from '../../../shared/bytes.ts';
import type { ByteBuffer } from '../../../shared/files/contract.ts';
import { asBytes, decodeText, encodeText, isBytes } from '../../../shared/files/text.ts';

/** Byte buffers as texts, and back. A buffer may also be given as a view on its bytes; what comes out is a plain one. */

const plain = (bytes: Uint8Array): ArrayBuffer => new Uint8Array(bytes).buffer;

export const stringToBuffer = (text: string, encoding?: string): ArrayBuffer =>
  plain(encodeText(text, encoding));
export const bufferToString = (buffer: ByteBuffer, encoding?: string): string =>
  decodeText(asBytes(buffer), encoding);

export const bufferToBase64 = (buffer: ByteBuffer): string => toBase64(asBytes(buffer));
export const base64ToBuffer = (base64: string): ArrayBuffer => fromBase64(base64).buffer;

export const bufferToHex = (buffer: ByteBuffer): string => toHex(asBytes(buffer));
export const hexToBuffer = (hex: string): ArrayBuffer => fromHex(hex).buffer;

/** A copy of the bytes of a host's own buffer. */
export const bufferToArrayBuffer = (buffer: ByteBuffer): ArrayBuffer => plain(asBytes(buffer));

export const textToBase64 = (data: string | ByteBuffer, options?: { encoding?: string }): string =>
  bufferToBase64(isBytes(data) ? data : stringToBuffer(data, options?.encoding));

export function base64ToText(
  base64: string,
  options?: { asBuffer?: boolean; encoding?: string },
): string | ArrayBuffer {
  const buffer = base64ToBuffer(base64);
  return options?.asBuffer ? buffer : bufferToString(buffer, options?.encoding);
}

/** A number in lower-case hexadecimal, with zeros up to a length. */
export const hexFull = (number: number, digits: number): string => number.toString(16).padStart(digits, '0');

const guid = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/.source;
const guids = new RegExp(`^(?:${guid}|\\{${guid}\\})$`, 'i');

/** True for the 36 characters of a GUID, also in braces. */
export const isGuid = (text: string): boolean => guids.test(text);
