import { fromBase64, toBase64 } from '../../shared/bytes.ts';

/** A key's bytes as text with marker lines. */
export function bufferToPem(bytes: Uint8Array, kind: 'PRIVATE KEY' | 'PUBLIC KEY'): string {
  const lines = toBase64(bytes).match(/.{1,64}/g)!;
  return [`-----BEGIN ${kind}-----`, ...lines, `-----END ${kind}-----`].join('\n');
}

export function pemToBuffer(pem: string): Uint8Array<ArrayBuffer> {
  const isMarker = (line: string): boolean => /-----(BEGIN|END) (RSA )?(PRIVATE|PUBLIC) KEY-----/.test(line);
  const lines = pem.split('\n').filter((line) => !isMarker(line));
  return fromBase64(lines.map((line) => line.trim()).join(''));
}
