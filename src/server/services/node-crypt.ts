/*
 * Carries out the app's cryptography with Node's crypto module. For symmetric work, an algorithm's
 * name and length become a cipher name, the key record gives password and iv, and the data goes
 * through in one piece. RSA work uses the same OAEP settings in both directions, since a text
 * decrypts only with the hash it was encrypted with.
 */
import crypto from 'node:crypto';
import { promisify } from 'node:util';
import type { Algorithm, Bytes, CryptEngine, KeyRecord } from '../crypt/engine.ts';

/** The name by which Node knows the algorithm. */
function cipherOf({ name, length }: Algorithm): string {
  const [family, mode] = name.split('-');
  const cipher = `${family}-${length}-${mode}`;
  // AES-CBC with length 256 has become AES-256-CBC here; Node lists its ciphers in small letters,
  // hence the comparison.
  if (!crypto.getCiphers().includes(cipher.toLowerCase()))
    throw new Error(`Algorithm ${cipher} is not supported`);
  return cipher;
}

const oaep = (key: string): crypto.RsaPublicKey & crypto.RsaPrivateKey => ({
  key,
  padding: crypto.constants.RSA_PKCS1_OAEP_PADDING,
  oaepHash: 'sha1',
});

/**
 * The copy matters: a small Buffer may be a view of memory that Node shares among several.
 */
const own = (buffer: Buffer): Bytes => new Uint8Array(buffer);

function run(cipher: crypto.Cipher | crypto.Decipher, data: Bytes): Bytes {
  // With a padded mode the last block comes only from final, which throws when the padding is
  // wrong on decryption.
  return own(Buffer.concat([cipher.update(data), cipher.final()]));
}

const password = (key: KeyRecord): Bytes => key.password as Bytes;

/** The cryptography of a server process. */
export const nodeEngine: CryptEngine = {
  importKey: (bytes) => bytes,
  exportKey: (key) => key as Bytes,
  encrypt: (algorithm, key, data) =>
    run(crypto.createCipheriv(cipherOf(algorithm), password(key), key.iv), data),
  decrypt: (algorithm, key, data) =>
    run(crypto.createDecipheriv(cipherOf(algorithm), password(key), key.iv), data),
  /** Finding the primes takes long: it happens beside the work for everybody else. */
  async generateKeyPair() {
    const { privateKey, publicKey } = await promisify(crypto.generateKeyPair)('rsa', {
      modulusLength: 2048,
      privateKeyEncoding: { type: 'pkcs8', format: 'der' },
      publicKeyEncoding: { type: 'spki', format: 'der' },
    });
    return { privateKey: own(privateKey), publicKey: own(publicKey) };
  },
  publicEncrypt: (key, data) => own(crypto.publicEncrypt(oaep(key), data)),
  privateDecrypt: (key, data) => own(crypto.privateDecrypt(oaep(key), data)),
  sha256: (data) => own(crypto.createHash('sha256').update(data).digest()),
};
