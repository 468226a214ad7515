/** An address that opens the launcher: <scheme>://<command>?<name>=<value>&... */
export interface CustomUrl {
  command: string;
  params: Record<string, string | undefined>;
}

/** Reads it with the values as they stand. */
export function readCustomUrl(url: string): CustomUrl {
  const start = url.indexOf('://');
  const [command = '', ...query] = start > 0 ? url.slice(start + 3).split('?') : [];
  const pairs = query.join('?').trim().split('&');
  const params = pairs.map((pair) => pair.split('=').slice(0, 2) as [string, string | undefined]);
  return { command: command.trim(), params: Object.fromEntries(params) };
}
