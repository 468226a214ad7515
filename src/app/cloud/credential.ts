import { createHmac, randomBytes, randomInt, timingSafeEqual } from 'node:crypto';
import { passwordText, type Credential } from '../rules/credential.ts';

/** The salt's text is the key, not the bytes that it stands for. */
const hashOf = (salt: string, text: string): string =>
  createHmac('sha256', salt).update(passwordText(text)).digest('base64');

/** What is stored of a secret. Every one gets a salt of its own. */
export function makeCredential(text: string): string {
  const salt = randomBytes(16).toString('base64');
  return `${salt}:${hashOf(salt, text)}`;
}

export function fits(credential: Credential, text: string): boolean {
  if (!passwordText(text)) return false;
  if (credential.kind === 'clear') return credential.text === text;
  const [wanted, given] = [credential.hash, hashOf(credential.salt, text)].map((hash) => Buffer.from(hash));
  return wanted!.length === given!.length && timingSafeEqual(wanted!, given!);
}

const characters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';

/** Twelve letters and digits. */
export const drawPassword = (): string =>
  Array.from({ length: 12 }, () => characters[randomInt(characters.length)]).join('');

export const drawToken = (): string => randomBytes(32).toString('base64url');
