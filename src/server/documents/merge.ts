/** Which entries of one list stand for which of another. */

/**
 * For each new entry, the present one with the same key, or nothing. Each is given away once. Entries without a key are
 * like no other: new records whose key is still to come must not become one.
 */
export function pairUp<T, W>(
  present: readonly T[],
  wanted: readonly W[],
  keyOf: (entry: T | W) => string | undefined,
): (T | undefined)[] {
  const free = new Map<string, T[]>();
  for (const entry of present) {
    const key = keyOf(entry);
    if (key === undefined) continue;
    const same = free.get(key);
    if (same) same.push(entry);
    else free.set(key, [entry]);
  }
  return wanted.map((entry) => {
    const key = keyOf(entry);
    return key === undefined ? undefined : free.get(key)?.shift();
  });
}
