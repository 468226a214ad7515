import { fromBase64, toBase64, toHex, utf8 } from '../../shared/bytes.ts';
import { settled, type Waiting } from '../../shared/coroutine.ts';
import type { ByteBuffer } from '../../shared/files/contract.ts';
import { asBytes, joinBytes } from '../../shared/files/text.ts';
import { publish } from '../core/namespace.ts';
import { log } from '../core/process/log.ts';
import { pageEngine, type Algorithm, type Bytes, type CryptEngine, type KeyRecord } from './engine.ts';
import { bufferToPem, pemToBuffer } from './pem.ts';

export interface CryptOptions {
  output?: 'buffer' | 'base64';
}

interface KeyPair {
  privateKey: string;
  publicKey: string;
}

/** The length of a key text: the Base64 form of 16 bytes where encryption starts from, and of the key's 32. */
const keyTextLength = 64;
const keyBytes = 48;

/**
 * Cryptography that gives the same bytes on the server and on a phone. Callers put their session first, or nothing.
 */
export class Crypt {
  static readonly algorithm: Algorithm = { name: 'AES-CBC', length: 256 };
  /** Set by a server process before anything is encrypted. */
  static engine: CryptEngine = pageEngine;

  // oxlint-disable-next-line require-yield -- a waiting method, so that it takes a callback like the others
  static *generateKey(_app: unknown): Waiting<string> {
    return toBase64(crypto.getRandomValues(new Uint8Array(keyBytes)));
  }

  /** Encrypts a text or bytes with a key of `generateKey`, or with a pass phrase. */
  static *encrypt(
    _app: unknown,
    data: string | ByteBuffer,
    key: string,
    options?: CryptOptions,
  ): Waiting<string | Bytes> {
    const secret = yield* secretOf(key);
    if (!data) throw new Error('No data to encrypt');
    const bytes = typeof data === 'string' ? utf8(data) : asBytes(data);
    const encrypted = yield* outcome(Crypt.engine.encrypt(Crypt.algorithm, secret, bytes));
    return Crypt.getOutput(encrypted, options?.output, 'encrypt');
  }

  /** Decrypts Base64 text or bytes. */
  static *decrypt(
    _app: unknown,
    data: string | ByteBuffer,
    key: string,
    options?: CryptOptions,
  ): Waiting<string | Bytes> {
    const secret = yield* secretOf(key);
    if (!data) throw new Error('No data to decrypt');
    const decrypted = yield* outcome(Crypt.engine.decrypt(Crypt.algorithm, secret, encryptedBytes(data)));
    return Crypt.getOutput(decrypted, options?.output, 'decrypt');
  }

  static *exportKey(_app: unknown, key: KeyRecord): Waiting<string> {
    if (typeof key !== 'object' || !key) throw new Error('Invalid key');
    return toBase64(joinBytes([key.iv, yield* outcome(Crypt.engine.exportKey(key.password))]));
  }
  static *importKey(_app: unknown, key: { raw: string; algorithm?: Algorithm }): Waiting<KeyRecord> {
    if (!key) throw new Error('Invalid key');
    return yield* recordOf(key.raw, key.algorithm);
  }

  /** A new pair of RSA keys, as PEM texts. */
  static *generateKeyPair(_app: unknown): Waiting<KeyPair> {
    const { privateKey, publicKey } = yield* settled(Crypt.engine.generateKeyPair());
    return {
      privateKey: bufferToPem(privateKey, 'PRIVATE KEY'),
      publicKey: bufferToPem(publicKey, 'PUBLIC KEY'),
    };
  }
  static *publicEncrypt(
    _app: unknown,
    data: string | ByteBuffer,
    publicKey: string,
    options?: CryptOptions,
  ): Waiting<string | Bytes> {
    if (!publicKey) throw new Error('Invalid public key');
    const bytes = typeof data === 'string' ? utf8(data) : asBytes(data);
    const encrypted = yield* outcome(Crypt.engine.publicEncrypt(publicKey, bytes));
    return Crypt.getOutput(encrypted, options?.output, 'encrypt');
  }
  static *privateDecrypt(
    _app: unknown,
    data: string | ByteBuffer,
    privateKey: string,
    options?: CryptOptions,
  ): Waiting<string | Bytes> {
    if (!privateKey) throw new Error('Invalid private key');
    const decrypted = yield* outcome(Crypt.engine.privateDecrypt(privateKey, encryptedBytes(data)));
    return Crypt.getOutput(decrypted, options?.output, 'decrypt');
  }

  /** The SHA-256 digest of a text, or of the JSON text of anything else, in hexadecimal. */
  static *computeHash(_app: unknown, value: unknown): Waiting<string> {
    const text = typeof value === 'string' ? value : JSON.stringify(value);
    return toHex(yield* outcome(Crypt.engine.sha256(utf8(text))));
  }

  static readonly pemToBuffer = pemToBuffer;

  static getOutput(
    bytes: Bytes,
    format: CryptOptions['output'],
    operation: 'encrypt' | 'decrypt',
  ): string | Bytes {
    if (format === 'buffer') return bytes;
    if (format === 'base64' || operation === 'encrypt') return toBase64(bytes);
    return new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes);
  }
}
publish('Crypt', Crypt);

const encryptedBytes = (data: string | ByteBuffer): Bytes =>
  typeof data === 'string' ? fromBase64(data) : asBytes(data);

/** Node answers at once, so that a callback hears the result before the call returns; a page answers later. */
function* outcome<T>(value: T | Promise<T>): Generator<unknown, T, any> {
  return value instanceof Promise ? yield* settled(value as Promise<T>) : value;
}

function* recordOf(text: string, algorithm = Crypt.algorithm): Generator<unknown, KeyRecord, any> {
  const bytes = fromBase64(text);
  const password: unknown = yield* outcome(Crypt.engine.importKey(bytes.slice(16), algorithm));
  return { iv: bytes.slice(0, 16), password };
}

function secretOf(key: string): Generator<unknown, KeyRecord, any> {
  if (!key) throw new Error('key cannot be null');
  return recordOf(key.length === keyTextLength ? key : keyTextOf(key));
}

/** Stored files were encrypted with pass phrases in this form. */
function keyTextOf(phrase: string): string {
  const bytes = utf8(phrase);
  if (bytes.length < keyBytes) {
    const advice = 'use a key that generateKey has made';
    log('WARN', `A short pass phrase protects little, one of 16 letters nothing: ${advice}`, 'App.Crypt');
  }
  const padded = new Uint8Array(keyBytes).fill('a'.charCodeAt(0));
  padded.set(bytes.subarray(0, keyBytes));
  return toBase64(padded);
}
