/** What the addresses of the pages around an app tell. */

/** A parameter of the page's address, whatever its case; the last one that begins with the name counts. */
export function getURLParam(name: string, query: string = location.search): string {
  const parameters = query.slice(1).split(/[?&]/);
  const found = parameters.findLast((one) => one.toLowerCase().startsWith(name.toLowerCase())) ?? '';
  const value = found[name.length] === '=' ? found.slice(name.length + 1) : '';
  try {
    return decodeURI(value);
  } catch {
    return value; // somebody has written a "%" as it is
  }
}

/** The place of one app in the design environment. */
const appPlace = /^\/[^/]+\/[^/]+\/run[^/]*$/;

/** Where the app of that parameter opens; any other address gives way to the app whose page this is. */
export function appAddress(asked: string, { pathname, origin, search }: Location | URL = location): string {
  const isApp = appPlace.test(asked) && new URL(asked, origin).origin === origin;
  const address = isApp ? asked : pathname.replace(/^(.*\/)client\/.*$/, '$1');
  return address + (address.includes('?') ? search.replace('?', '&') : search);
}
