import { launcher } from '../../shared/bridge/phone.ts';

/**
 * The web server on an iPhone that serves the launcher's files to its web view, where the host does not do that itself. The
 * token opens it, and is never logged.
 */
export const localServer: { port?: number | string; token?: string } = {};

const dataFolder = 'Library/NoCloud/';

/**
 * Where the web view finds a file or folder of the data directory. An address that was made before the phone has moved that
 * directory leads to its place of today. Folders get no token: it follows the name of what is loaded from them.
 */
export function adaptUrl(url: string, dataDirectory: string): string {
  const { port, token } = localServer;
  const at = url.indexOf(dataFolder);
  if (launcher.UIWebView || !port || !token || at < 1) return url;
  const path = (dataDirectory + url.slice(at + dataFolder.length)).replace(/^file:\/\//, '');
  return `http://localhost:${port}/local-filesystem/${path}${path.endsWith('/') ? '' : `?${token}`}`;
}
