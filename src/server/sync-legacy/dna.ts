import { parseDNA } from '../documents/dna.ts';

/** The identity of a document with those above it, the topmost first, each in braces. */

const braced = /\{((?:[^"{}]|"[^"]*")*)\}/y;

/** The single identities; nothing when the text is none of that form. Braces within a key's text separate nothing. */
export function partsOf(completeDNA: string): string[] | undefined {
  const parts: string[] = [];
  for (braced.lastIndex = 0; braced.lastIndex < completeDNA.length;) {
    const found = braced.exec(completeDNA);
    if (!found) return undefined;
    parts.push(found[1]!);
  }
  return parts.length ? parts : undefined;
}

/** The name of a class as apps write it, from an identity or from a server's form of the name. */
export function classNameIn(dna: string): string | undefined {
  try {
    return parseDNA(dna).className;
  } catch {
    return undefined; // it names no class
  }
}

/** True when the last document of the identity, not one above it, is of one of the classes. */
export function isOfClass(completeDNA: string, classes: readonly string[]): boolean {
  const own = classNameIn(partsOf(completeDNA)?.at(-1) ?? '');
  return own !== undefined && classes.some((name) => classNameIn(`"${name}"`) === own);
}
