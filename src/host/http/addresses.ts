import type { IncomingMessage } from 'node:http';

/** The caller's network address. Another server in front adds it as the last of its header's list. */
export function callerAddress(request: IncomingMessage, behindProxy: boolean): string {
  const forwarded = behindProxy ? request.headers['x-forwarded-for'] : undefined;
  const last = forwarded?.toString().split(',').at(-1)?.trim();
  return (last || request.socket.remoteAddress || '').replace(/^::ffff:/, '');
}
