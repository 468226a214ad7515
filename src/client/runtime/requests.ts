import { charactersToBytes } from '../../shared/bytes.ts';
import { Client } from './namespace.ts';
import { getCookie, getQueryVariable } from './page.ts';

/** What widgets need for web requests of their own to the running app. */

/** The address of a request to this session, or without `myself` to a new one. */
export function getRESTQueryString(parameters: Record<string, unknown>, myself = true): string {
  const { resourceHome, resourceOrigin } = Client;
  const idOf = (name: string): string => getQueryVariable(name) || getCookie(name);
  const sid = encodeURIComponent(Client.mainFrame?.sid || idOf('sid'));
  const appid = idOf('appid'); // only the design environment gives one
  // The page of an app started in place is the shell's.
  const [, folder] = (resourceHome ? new URL(resourceHome) : location).pathname.split('/');
  const address = appid
    ? `/${sid}/${encodeURIComponent(appid.replaceAll('/', '-'))}/run?mode=rest`
    : `/${folder}/?mode=rest${myself ? `&sid=${sid}` : ''}`;
  const pairs = Object.entries(parameters).map(
    ([name, value]) => `&${encodeURIComponent(name)}=${encodeURIComponent(String(value))}`,
  );
  return (resourceOrigin ?? location.origin) + address + pairs.join('');
}

/** Sends files to this session, and gives the text of its answer. One that runs in the page gets them without a request. */
export async function sendFiles(query: Readonly<Record<string, string>>, form: FormData): Promise<string> {
  if (Client.Proxy) return Client.Proxy.takeFiles(query, form);
  const response = await fetch(getRESTQueryString(query), { method: 'POST', body: form });
  const text = await response.text();
  if (!response.ok) throw new Error(text || `The server answered ${response.status}`);
  return text;
}

/** The content of a data address: "data:", its type, perhaps ";base64", a comma and the data. */
export function base64FileDecode(address: string): Blob {
  const comma = address.indexOf(',');
  const header = address.slice(0, comma);
  const data = address.slice(comma + 1);
  const characters = header.includes('base64')
    ? atob(data)
    : data.replace(/%(?:u([\da-f]{4})|([\da-f]{2}))/gi, (_, long: string, short: string) =>
        String.fromCharCode(Number.parseInt(long ?? short, 16)),
      );
  const type = header.slice(header.indexOf(':') + 1).split(';')[0]!;
  return new Blob([charactersToBytes(characters)], { type });
}
