import { Client } from './namespace.ts';

/**
 * Addresses of an app that the shell has started in its own page. The page's address is then the shell's, so relative
 * addresses of the app are made absolute; everywhere else they stay as they are.
 */

/** Style properties whose values may hold addresses. */
export const absProperties: ReadonlySet<string> = new Set([
  'background-image',
  'backgroundImage',
  'background',
  'border-image',
  'borderImage',
  'mask-image',
  'maskImage',
  '-webkit-mask-image',
  'webkitMaskImage',
  'list-style-image',
  'listStyleImage',
  'src',
]);

export const schemes = ['tel:', 'mailto:', 'sms:', 'geo:', 'itms:', 'itms-apps:', 'market:'];

const isRelative = (address: string): boolean =>
  !address.includes('data:') && (!address.includes('://') || address.startsWith('url(file:///'));

export const requireAbs = (property: string): boolean =>
  Boolean(Client.resourceHome) && absProperties.has(property);

export function abs(address: string): string {
  if (!Client.resourceHome || !address) return address;
  const stays = !isRelative(address) || schemes.some((scheme) => address.startsWith(scheme));
  return stays ? address : absUrl(address);
}

/** A style value with the addresses in its "url(...)" parts made absolute. */
export function absStyle(value: string): string {
  if (!Client.resourceHome || typeof value !== 'string') return value;
  return value.replace(/url\([^)]*\)/g, (part) => (isRelative(part) ? absUrl(part) : part));
}

export function absUrl(text: string): string {
  if (!text) return text;
  if (!text.startsWith('url(')) return absoluteOf(text);
  const address = text
    .slice(4, -1)
    .replace(/^['"]/, '')
    .replace(/['"]$/, '')
    .replace(/^file:\/\//, '');
  return `url('${absoluteOf(address)}')`;
}

function absoluteOf(address: string): string {
  const { resourceHome = '', resourceOrigin = '' } = Client;
  const place = address.indexOf('/resources/');
  if (place <= 2) return resourceHome + address;
  // A file inside the phone's app container:
  if (address.startsWith('/var/containers/')) return `${resourceHome}..${address.slice(place)}`;
  return resourceOrigin + address;
}
