/** Whether two values count as equal: dates by their time, buffers by their bytes, other objects by their JSON text. */
export function compareValues(first: unknown, second: unknown): boolean {
  if (first === second) return true;
  if (typeof first !== 'object' || typeof second !== 'object' || !first || !second) return false;
  if (first instanceof Date && second instanceof Date) return first.getTime() === second.getTime();
  // Their JSON text is the same whatever they hold, so a changed picture would count as unchanged.
  if (first instanceof ArrayBuffer && second instanceof ArrayBuffer) return sameBytes(first, second);
  const text = jsonText(first);
  return text !== null && text === jsonText(second);
}

function sameBytes(first: ArrayBuffer, second: ArrayBuffer): boolean {
  const [one, other] = [new Uint8Array(first), new Uint8Array(second)];
  return one.length === other.length && one.every((byte, i) => byte === other[i]);
}

/** The JSON text of a value; null when it has none, as one that holds itself. */
export function jsonText(value: unknown): string | null {
  try {
    return JSON.stringify(value) ?? null;
  } catch {
    return null;
  }
}
