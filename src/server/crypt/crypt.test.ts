import { createHash } from 'node:crypto';
import { afterAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { outcome } from '../../../test/setup/waiting.ts';
import { toBase64, toHex, utf8 } from '../../shared/bytes.ts';
import { sha256 } from '../../shared/sha256.ts';
import { nodeEngine } from '../services/node-crypt.ts';
import { Crypt } from './crypt.ts';
import { pageEngine } from './engine.ts';

const before = Crypt.engine;
afterAll(() => void (Crypt.engine = before));
const warnings = vi.spyOn(console, 'log').mockImplementation(() => {});

const key = toBase64(Uint8Array.from({ length: 48 }, (_, i) => i));
const text = '\uFEFFCittà "€" 🚵';

describe.each([
  ['Node', nodeEngine, pageEngine],
  ['a page', pageEngine, nodeEngine],
])('what %s encrypts', (_, engine, other) => {
  beforeEach(() => void (Crypt.engine = engine));

  test.each([key, 'short', 'x'.repeat(60), 'è'.repeat(30)])(
    'the other decrypts, with the key %s',
    async (secret) => {
      const base64 = await outcome(Crypt.encrypt(undefined, text, secret));
      const bytes = await outcome(Crypt.encrypt(undefined, utf8(text), secret, { output: 'buffer' }));
      expect(toBase64(bytes as Uint8Array)).toBe(base64);
      Crypt.engine = other;
      expect(await outcome(Crypt.encrypt(undefined, text, secret))).toBe(base64);
      expect(await outcome(Crypt.decrypt(undefined, bytes, secret))).toBe(text);
      expect(await outcome(Crypt.decrypt(undefined, base64, secret, { output: 'base64' }))).toBe(
        toBase64(utf8(text)),
      );
    },
  );

  test('the other decrypts with its key pair', async () => {
    const pair = await outcome(Crypt.generateKeyPair(undefined));
    expect(pair.privateKey).toMatch(
      /^-----BEGIN PRIVATE KEY-----\n(.{64}\n)+(.{1,63}\n)?-----END PRIVATE KEY-----$/,
    );
    Crypt.engine = other;
    const secret = await outcome(Crypt.publicEncrypt(undefined, text, pair.publicKey));
    Crypt.engine = engine;
    expect(await outcome(Crypt.privateDecrypt(undefined, secret, pair.privateKey))).toBe(text);
    await expect(outcome(Crypt.publicEncrypt(undefined, 'x'.repeat(215), pair.publicKey))).rejects.toThrow();
  });

  test.each([
    ['no key', () => Crypt.encrypt(undefined, text, ''), 'key cannot be null'],
    ['no text', () => Crypt.encrypt(undefined, '', key), 'No data to encrypt'],
    ['nothing encrypted', () => Crypt.decrypt(undefined, '', key), 'No data to decrypt'],
    ['no key to export', () => Crypt.exportKey(undefined, undefined as never), 'Invalid key'],
    ['no public key', () => Crypt.publicEncrypt(undefined, text, ''), 'Invalid public key'],
    ['another key', () => Crypt.decrypt(undefined, 'A'.repeat(43) + '=', key), /decrypt|operation/],
  ])('%s is refused', async (_case, run, message) => {
    await expect(outcome(run())).rejects.toThrow(message);
  });

  test('keys survive their text form, and an empty buffer is data', async () => {
    const made = await outcome(Crypt.generateKey(undefined));
    const record = await outcome(Crypt.importKey(undefined, { raw: made }));
    expect(await outcome(Crypt.exportKey(undefined, record))).toBe(made);
    expect(await outcome(Crypt.encrypt(undefined, new Uint8Array(), made))).toHaveLength(24);
  });
});

test('a server process answers before the call returns', async () => {
  Crypt.engine = nodeEngine;
  const pair = await outcome(Crypt.generateKeyPair(undefined));
  type WithCallback = Record<string, (...args: unknown[]) => void>;
  const call = (name: string, ...args: unknown[]): any => {
    let answer: unknown = 'none yet';
    (Crypt as unknown as WithCallback)[name]!(undefined, ...args, (result: unknown) => (answer = result));
    return answer;
  };
  const raw = call('generateKey');
  expect(call('exportKey', call('importKey', { raw }))).toBe(raw);
  expect(call('decrypt', call('encrypt', text, raw, {}), raw, {})).toBe(text);
  const secret = call('publicEncrypt', text, pair.publicKey, {});
  expect(call('privateDecrypt', secret, pair.privateKey, {})).toBe(text);
  expect(call('computeHash', 'abc')).toHaveLength(64);
});

test('a pass phrase that leaves key bytes to the filler is warned of', async () => {
  Crypt.engine = nodeEngine;
  warnings.mockClear();
  for (const phrase of ['x'.repeat(48), key]) await outcome(Crypt.encrypt(undefined, text, phrase));
  expect(warnings).not.toHaveBeenCalled();
  const padded = await outcome(Crypt.encrypt(undefined, text, 'pass'.padEnd(48, 'a')));
  expect(await outcome(Crypt.encrypt(undefined, text, 'pass'))).toBe(padded);
  expect(warnings.mock.calls.join()).toContain('generateKey');
});

test('all engines hash alike, also in pages without cryptography', async () => {
  const known = 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad';
  for (const engine of [nodeEngine, pageEngine, { ...pageEngine, sha256 }]) {
    Crypt.engine = engine;
    expect(await outcome(Crypt.computeHash(undefined, 'abc'))).toBe(known);
    expect(await outcome(Crypt.computeHash(undefined, { b: 1, a: 'è' }))).toBe(
      createHash('sha256').update('{"b":1,"a":"è"}').digest('hex'),
    );
  }
  for (const length of [0, 55, 56, 63, 64, 119, 120, 1000]) {
    const data = new Uint8Array(length).fill(length);
    expect(toHex(sha256(data))).toBe(createHash('sha256').update(data).digest('hex'));
  }
});
