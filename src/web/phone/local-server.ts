/**
 * The web server on an iPhone that serves the launcher's files to its web view, where the host does not do that itself. The
 * token opens it, and is never logged.
 */
export const localServer: { port?: number | string; token?: string } = {};

/** The address under which pages load a file or folder of the data folder; a file's brings the token along. */
export function servedAddress(address: string): string {
  const { port, token } = localServer;
  if (!port || !token || address.indexOf('Library/NoCloud') <= 0) return address;
  const served = `http://localhost:${port}/local-filesystem/${address.replace(/^file:\/\//, '')}`;
  return address.endsWith('/') ? served : `${served}?${token}`;
}
