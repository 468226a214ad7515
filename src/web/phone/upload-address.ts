import type { HostedApp } from '../../shared/bridge/phone.ts';
import { escapedAddress } from '../http/address.ts';

/**
 * Where an app's upload goes: to its own server, which needs the session's id, or to an address of the app's choice, which
 * must not learn it.
 */
export function uploadAddress(
  { isOnline, sid, url: own }: Pick<HostedApp, 'isOnline' | 'sid' | 'url'>,
  query: string,
  url?: string,
): string {
  // An offline app's own address is that of its package.
  if (!url && !isOnline) throw new Error('INVALID_URL_ERR');
  const address = url || own.split('?', 1)[0]!;
  const session = !url && sid ? `&sid=${encodeURIComponent(sid)}` : '';
  return escapedAddress(`${address}${address.includes('?') ? '&' : '?'}mode=rest&${query}${session}`);
}
