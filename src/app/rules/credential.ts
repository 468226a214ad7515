/** What a member's `Password` column holds: a salted hash, or a password in clear from before there were hashes. */
export type Credential =
  | { readonly kind: 'hashed'; readonly salt: string; readonly hash: string }
  | { readonly kind: 'clear'; readonly text: string };

const saltLength = 24;
const hashLength = 44;

export function readCredential(stored: string): Credential {
  const isHashed = stored.length === saltLength + 1 + hashLength && stored[saltLength] === ':';
  if (!isHashed) return { kind: 'clear', text: stored };
  return { kind: 'hashed', salt: stored.slice(0, saltLength), hash: stored.slice(saltLength + 1) };
}

/** What the field of a new password shows; it means that there is none. */
export const passwordMask = '§'.repeat(8);

/** The part of a typed password that counts: a mask that was only partly overwritten leaves its marks in it. */
export const passwordText = (typed: string | null | undefined): string => (typed ?? '').replaceAll('§', '');
