import type { IncomingMessage } from 'node:http';
import { log } from '../log.ts';

let isTold = false;

/** The caller's network address. Another server in front adds it as the last of its header's list. */
export function callerAddress({ headers, socket }: IncomingMessage, behindProxy: boolean): string {
  const forwarded = headers['x-forwarded-for'];
  if (forwarded && !behindProxy && !isTold) {
    isTold = true;
    log(
      'WARN',
      'A request names its caller in X-Forwarded-For. If a server of yours is in front, set BEHIND_PROXY=true: without it, all who come through there count as one',
    );
  }
  const last = behindProxy ? forwarded?.toString().split(',').at(-1)?.trim() : undefined;
  return (last || socket.remoteAddress || '').replace(/^::ffff:/, '');
}
