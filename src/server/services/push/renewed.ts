/**
 * Gives what is costly to get, such as a connection, from where it is kept. When that no longer works it is got anew, once for all
 * who ask meanwhile. They also share a failure; whoever asks later tries again.
 */
export async function renewed<T>(
  kept: Map<string, Promise<T>>,
  name: string,
  works: (one: T) => boolean,
  get: () => Promise<T>,
): Promise<T> {
  const known = kept.get(name);
  const old = await known;
  if (old && works(old)) return old;
  const other = kept.get(name);
  if (other && other !== known) return other;
  const one = get();
  kept.set(name, one);
  one.catch(() => kept.delete(name));
  return one;
}
