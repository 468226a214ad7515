import crypto from 'node:crypto';
import fs from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { SecretKeeper, type Secret } from './secret-keeper.ts';

let folder: string;
const keyFile = (kind: string, bits: number): string => path.join(folder, `${kind}-${bits}.pem`);

beforeAll(async () => {
  folder = await fs.mkdtemp(path.join(os.tmpdir(), 'secrets-'));
  for (const bits of [2048, 3072]) {
    const { publicKey, privateKey } = crypto.generateKeyPairSync('rsa', {
      modulusLength: bits,
      publicKeyEncoding: { type: 'spki', format: 'pem' },
      privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
    });
    await fs.writeFile(keyFile('public', bits), publicKey);
    await fs.writeFile(keyFile('private', bits), privateKey);
  }
});
afterAll(() => fs.rm(folder, { recursive: true }));

function keep(text: string, encoding?: BufferEncoding | null, bits = 3072): Secret {
  let secret: Secret;
  SecretKeeper.encryptSecret(null, keyFile('public', bits), text, encoding, (made) => (secret = made));
  return secret!;
}
function reveal(secret: Secret, bits = 3072): string {
  let text: string;
  SecretKeeper.decryptSecret(null, keyFile('private', bits), secret, (found) => (text = found));
  return text!;
}

test.each([
  ['perché no?', undefined],
  ['perché no?', null],
  ['perché no?', 'latin1'],
  ['00ff10', 'hex'],
] as const)('%s in the encoding %s comes back', (text, encoding) => {
  const secret = JSON.parse(JSON.stringify(keep(text, encoding))) as Secret;
  expect(reveal(secret)).toBe(text);
  expect(keep(text, encoding).ciphertext).not.toBe(secret.ciphertext);
});

test('a key that is too small or does not match throws', () => {
  expect(() => keep('x', undefined, 2048)).toThrow('too large for key size');
  expect(() => reveal(keep('x'), 2048)).toThrow();
});

test('texts are encrypted as other programs do it', () => {
  const answers: string[] = [];
  SecretKeeper.encryptAES(null, 'parola', 'Ciao', undefined, (text) => void answers.push(text));
  // printf Ciao | openssl enc -aes-256-cbc -md md5 -nosalt -pass pass:parola
  expect(answers).toEqual(['542e52fcaf0a477f530c47122d2cd9f6']);
});
