/** An address that somebody has typed, if it leads to a page of the web; anything else is not to be opened. */
export function webAddress(text: string | null | undefined): string | undefined {
  const address = text?.trim() ?? '';
  return /^https?:\/\/\S+$/i.test(address) ? address : undefined;
}
