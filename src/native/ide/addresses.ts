/** Where a design environment is, as people write it. */

const hasPort = (address: string): boolean => /^(\w+:\/\/)?[^/]*:\d+(\/|$)/.test(address);

/**
 * Completes an address: a number alone is a host of the local network, a bare name one in the cloud. What has a port keeps
 * it.
 */
export function completeServer(typed: string, domain: string): string {
  const isNumber = /^\d/.test(typed);
  const isShort = typed.split('.').length < 3 && !isNumber && !hasPort(typed);
  const server = isShort ? `${typed}.${domain}` : typed;
  if (server.startsWith('http')) return server;
  if (!isNumber) return `https://${server}`;
  const host = server.includes('.') ? server : `192.168.1.${server}`;
  return `http://${host}${hasPort(host) ? '' : ':8081'}`;
}

/** The address for the connection, which always names a port. */
export const withPort = (server: string): string =>
  hasPort(server) ? server : `${server}:${server.startsWith('https') ? 443 : 80}`;

export function getDeviceType(agent = navigator.userAgent): 'tablet' | 'smartphone' {
  const isTablet = /ipad/i.test(agent) || (/android|crosswalk/i.test(agent) && !/mobile/i.test(agent));
  return isTablet ? 'tablet' : 'smartphone';
}
