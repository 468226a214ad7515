import crypto, { type RsaPublicKey } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { publish } from '../core/namespace.ts';

/**
 * Secrets for a build server. A secret is encrypted under a password of its own, which only the holder of the private key
 * can unwrap. Every operation answers before it returns, and throws what fails.
 */

/** None is UTF-8. */
type Encoding = BufferEncoding | null | undefined;

export interface Secret {
  /** The wrapped password, in Base64. */
  symkey: string;
  /** That of the secret text. */
  encoding: Encoding;
  /** In hexadecimal digits. */
  ciphertext: string;
}

type Done<T> = (result: T) => void;
/** One byte a character, or the bytes themselves. */
type Password = string | Uint8Array;

const passwordLength = 256;

/** Key and initialisation vector as OpenSSL derives them from a password: MD5, one round, no salt. */
function derive(password: Password): [key: Buffer, iv: Buffer] {
  const bytes = typeof password === 'string' ? Buffer.from(password, 'latin1') : password;
  let last = Buffer.alloc(0);
  let derived = last;
  while (derived.length < 48) {
    last = crypto.createHash('md5').update(last).update(bytes).digest();
    derived = Buffer.concat([derived, last]);
  }
  return [derived.subarray(0, 32), derived.subarray(32, 48)];
}

function encrypt(password: Password, text: string, encoding: Encoding): string {
  const cipher = crypto.createCipheriv('aes-256-cbc', ...derive(password));
  return cipher.update(text, encoding ?? 'utf8', 'hex') + cipher.final('hex');
}

function decrypt(password: Password, ciphertext: string, encoding: Encoding): string {
  const cipher = crypto.createDecipheriv('aes-256-cbc', ...derive(password));
  return Buffer.concat([cipher.update(ciphertext, 'hex'), cipher.final()]).toString(encoding ?? 'utf8');
}

const keyIn = (file: string): RsaPublicKey => ({
  key: readFileSync(file, 'utf8'),
  padding: crypto.constants.RSA_PKCS1_OAEP_PADDING, // with SHA-1, unless told otherwise
});

export const SecretKeeper = {
  encryptAES(_app: unknown, password: Password, text: string, encoding: Encoding, done: Done<string>): void {
    done(encrypt(password, text, encoding));
  },

  decryptAES(
    _app: unknown,
    password: Password,
    ciphertext: string,
    encoding: Encoding,
    done: Done<string>,
  ): void {
    done(decrypt(password, ciphertext, encoding));
  },

  /** Takes the file of the receiver's public key, which needs at least 2384 bits. */
  encryptSecret(
    _app: unknown,
    publicKeyFile: string,
    text: string,
    encoding: Encoding,
    done: Done<Secret>,
  ): void {
    const password = crypto.randomBytes(passwordLength);
    const symkey = crypto.publicEncrypt(keyIn(publicKeyFile), password).toString('base64');
    done({ symkey, encoding, ciphertext: encrypt(password, text, encoding) });
  },

  decryptSecret(_app: unknown, privateKeyFile: string, secret: Secret, done: Done<string>): void {
    const { symkey, encoding, ciphertext } = secret;
    const password = crypto.privateDecrypt(keyIn(privateKeyFile), Buffer.from(symkey, 'base64'));
    done(decrypt(password, ciphertext, encoding));
  },
};
publish('SecretKeeper', SecretKeeper);
