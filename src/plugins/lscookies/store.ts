/**
 * An app's cookies where the web view does not keep them itself: in its local storage, an entry a cookie. The prefix of
 * the entries' keys keeps the apps of one shell apart.
 */

interface Entry {
  value: unknown;
  /** Seconds since 1970; null never counts as valid. */
  expiry: number | null;
}

const day = 86_400;
const now = (): number => Date.now() / 1000;

export interface Cookie {
  name: string;
  value?: unknown;
  /** Days to live: negative, fractional or absent as well. */
  exdays?: number;
}

export function storeCookie(prefix: string, { name, value, exdays }: Cookie): void {
  const expiry = Number.isFinite(exdays) ? now() + exdays! * day : null;
  localStorage.setItem(prefix + name, JSON.stringify({ value, expiry } satisfies Entry));
}

/** The valid cookies by name. Expired and unreadable entries are removed on the way. */
export function readCookies(
  prefix: string,
  isOwn = (key: string): boolean => key.startsWith(prefix),
): Record<string, unknown> {
  const cookies: [string, unknown][] = [];
  for (const key of Object.keys(localStorage).filter(isOwn)) {
    const entry = read(localStorage.getItem(key));
    if (entry?.expiry && entry.expiry > now()) cookies.push([key.slice(prefix.length), entry.value]);
    else localStorage.removeItem(key);
  }
  return Object.fromEntries(cookies);
}

function read(text: string | null): Entry | undefined {
  try {
    return JSON.parse(text ?? '') as Entry;
  } catch {
    return undefined; // it goes like an expired one
  }
}
