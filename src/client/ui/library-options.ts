/** Options that go on to an outside library as they are. */
export type LibraryOptions = Record<string, unknown>;

/**
 * Reads them from a record or its JSON text, as a copy. They may come from another guest, so the one name that would change
 * every record of the page is left out. A text that can't be read is an error.
 */
export function libraryOptions(given: unknown): LibraryOptions {
  const text = typeof given === 'string' ? given : JSON.stringify(given ?? {});
  const read: unknown = JSON.parse(text, (name, value: unknown) =>
    name === '__proto__' ? undefined : value,
  );
  if (typeof read !== 'object' || read === null) throw new TypeError(`Expected options, got ${text}`);
  return read as LibraryOptions;
}
