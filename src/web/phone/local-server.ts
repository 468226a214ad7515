/**
 * The web server on an iPhone that serves the launcher's files to its web view, where the host does not do that itself. The
 * token opens it, and is never logged.
 */
export const localServer: { port?: number | string; token?: string } = {};
