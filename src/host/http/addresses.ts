import type { IncomingMessage } from 'node:http';
import { log } from '../log.ts';

let isTold = false;

/** The caller's network address. Another server in front adds it as the last of its header's list. */
export function callerAddress({ headers, socket }: IncomingMessage, behindProxy: boolean): string {
  const forwarded = headers['x-forwarded-for'];
  if (forwarded && !behindProxy && !isTold) {
    isTold = true;
    log('WARN', 'All who come through the server in front count as one caller: set BEHIND_PROXY=true');
  }
  const last = behindProxy ? forwarded?.toString().split(',').at(-1)?.trim() : undefined;
  return (last || socket.remoteAddress || '').replace(/^::ffff:/, '');
}
