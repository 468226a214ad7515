/** An address as requests want it: blanks and letters of other languages are escaped, and what was escaped before stays. */
export function escapedAddress(address: string): string {
  try {
    return new URL(address).href;
  } catch {
    return encodeURI(address).replace(/%25([\da-f]{2})/gi, '%$1');
  }
}

/** The path of a file, as a part of an address. */
export const escapedPath = (path: string): string => path.split('/').map(encodeURIComponent).join('/');
