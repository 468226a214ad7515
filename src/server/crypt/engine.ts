import { sha256 } from '../../shared/sha256.ts';
import { pemToBuffer } from './pem.ts';

export type Bytes = Uint8Array<ArrayBuffer>;

/** A symmetric algorithm: its name as the page's cryptography knows it, and the bits of its keys. */
export interface Algorithm {
  name: string;
  length: number;
}

/** A key as its engine works with it. */
export interface KeyRecord {
  iv: Bytes;
  password: unknown;
}

/** What does the work: Node's cryptography in a server process, the browser's in a page. Both give the same bytes. */
export interface CryptEngine {
  importKey(bytes: Bytes, algorithm: Algorithm): unknown;
  exportKey(password: unknown): Bytes | Promise<Bytes>;
  encrypt(algorithm: Algorithm, key: KeyRecord, data: Bytes): Bytes | Promise<Bytes>;
  decrypt(algorithm: Algorithm, key: KeyRecord, data: Bytes): Bytes | Promise<Bytes>;
  /** As PKCS#8 and as SubjectPublicKeyInfo. */
  generateKeyPair(): Promise<{ privateKey: Bytes; publicKey: Bytes }>;
  publicEncrypt(publicKey: string, data: Bytes): Bytes | Promise<Bytes>;
  privateDecrypt(privateKey: string, data: Bytes): Bytes | Promise<Bytes>;
  sha256(data: Bytes): Bytes | Promise<Bytes>;
}

const rsa = { name: 'RSA-OAEP', hash: 'SHA-1' };

function subtle(): SubtleCrypto {
  if (!crypto.subtle)
    throw new Error('The browser keeps its cryptography from pages that come over plain http');
  return crypto.subtle;
}

const bytesOf = async (buffer: Promise<ArrayBuffer>): Promise<Bytes> => new Uint8Array(await buffer);

export const pageEngine: CryptEngine = {
  importKey: (bytes, { name }) => subtle().importKey('raw', bytes, { name }, true, ['encrypt', 'decrypt']),
  exportKey: (password) => bytesOf(subtle().exportKey('raw', password as CryptoKey)),
  encrypt: ({ name }, { iv, password }, data) =>
    bytesOf(subtle().encrypt({ name, iv }, password as CryptoKey, data)),
  decrypt: ({ name }, { iv, password }, data) =>
    bytesOf(subtle().decrypt({ name, iv }, password as CryptoKey, data)),

  async generateKeyPair() {
    const size = { modulusLength: 2048, publicExponent: new Uint8Array([1, 0, 1]) };
    const pair = await subtle().generateKey({ ...rsa, ...size }, true, ['encrypt', 'decrypt']);
    return {
      privateKey: await bytesOf(subtle().exportKey('pkcs8', pair.privateKey)),
      publicKey: await bytesOf(subtle().exportKey('spki', pair.publicKey)),
    };
  },
  async publicEncrypt(publicKey, data) {
    const key = await subtle().importKey('spki', pemToBuffer(publicKey), rsa, false, ['encrypt']);
    return bytesOf(subtle().encrypt(rsa, key, data));
  },
  async privateDecrypt(privateKey, data) {
    const key = await subtle().importKey('pkcs8', pemToBuffer(privateKey), rsa, false, ['decrypt']);
    return bytesOf(subtle().decrypt(rsa, key, data));
  },
  // A phone's link to the cloud depends on this one, so it works on every page.
  sha256: (data) => (crypto.subtle ? bytesOf(crypto.subtle.digest('SHA-256', data)) : sha256(data)),
};
