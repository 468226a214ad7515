import { Client } from './namespace.ts';

/** The page's query string and cookies. */

export function getQueryVariable(name: string): string | undefined {
  const query = Client.resourceQuery ?? location.search.slice(1);
  for (const pair of query.split('&')) {
    const [key, ...value] = pair.split('=');
    if (decodeURIComponent(key!) === name) return decodeURIComponent(value.join('='));
  }
  return undefined;
}

export function getCookie(name: string): string {
  const entries = document.cookie.split(';').map((entry) => entry.trimStart());
  return entries.find((entry) => entry.startsWith(`${name}=`))?.slice(name.length + 1) ?? '';
}

export function deleteCookie(name: string): void {
  document.cookie = `${name}=;expires=Thu, 01 Jan 1970 00:00:01 GMT;`;
}
