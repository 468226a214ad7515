import { valueList, type ValueOf } from '../../shared/value-list.ts';
import type { SyncConnectOutcome } from '../../shared/wire/sync-envelope.ts';

/**
 * How a phone's end of the link moves on: from its state and what happens to the next state and what has to be done. The
 * cloud's end only follows.
 */

export const statusTypes = valueList({
  disconnected: 'disconnected',
  connecting: 'connecting',
  connected: 'connected',
  disconnecting: 'disconnecting',
});
export type Status = ValueOf<typeof statusTypes>;

/** Whether the link stands always, whenever something is sent, or only when the app asks for it. */
export const autoConnectTypes = valueList({ alwaysConnected: 1, automatic: 2, manual: 3 });

export interface Link {
  connectionStatus: Status;
  /** Milliseconds before the last retry; the next one waits twice as long. An app may set it. */
  autoReconnectTimeout: number | undefined;
  autoReconnectAttempts: number | undefined;
  /** Why the last connection has ended, or did not come about. */
  lostBecause: string | undefined;
}

export type LinkEvent =
  /** Somebody needs the link, or it is time to try again. */
  | { type: 'connect'; again?: boolean }
  | { type: 'opened' }
  /** The socket could not be opened; without an error it took too long. */
  | { type: 'failed'; error?: unknown }
  /** The cloud has answered; if it has refused, the link ends at once. */
  | { type: 'answered' }
  /** The cloud has not answered in time. */
  | { type: 'late' }
  /** The other end or the network has ended the connection. */
  | { type: 'closed'; because: string }
  /** This end wants it to end. */
  | { type: 'disconnect'; because: string }
  /** The connection is gone: time to plan the next try, or no longer to think of any. */
  | { type: 'plan' }
  | { type: 'give up' };

export type LinkEffect =
  | { do: 'open' }
  | { do: 'limit answer' }
  /** Forgets what belonged to the connection, and plans the next try. */
  | { do: 'close' }
  | { do: 'retry'; after: number }
  | { do: 'stop retrying' }
  /** Tells what came of the attempt. */
  | { do: 'tell'; outcome: SyncConnectOutcome }
  | { do: 'tell the end' };

/** What the app has decided about the link. */
export interface LinkRules {
  mayConnect: boolean;
  always: boolean;
  /** So many connections in a row have ended before the cloud had taken one of the phone's changes. */
  inVain: number;
}

/** A series of retries ends after this one. One that the app has begun elsewhere never meets it, and goes on. */
const lastRetry = 512_000;
const firstRetry = 125;
/** The longest pause for a cloud that can be reached, but takes no changes. Whatever the user does ends it. */
const longestInVain = 30_000;

const noRetry = { autoReconnectTimeout: undefined, autoReconnectAttempts: undefined };
const stop: LinkEffect = { do: 'stop retrying' };

function plan(link: Link, { mayConnect, always, inVain }: LinkRules): [Link, LinkEffect[]] {
  const { autoReconnectTimeout: last } = link;
  if (last === lastRetry) return [{ ...link, ...noRetry }, [stop]];
  if (isOn(link) || !mayConnect || (!always && last === undefined)) return [link, []];
  const next = last === undefined ? firstRetry : last * 2;
  const pause = inVain && Math.min(firstRetry * 2 ** inVain, longestInVain);
  return [{ ...link, autoReconnectTimeout: next }, [{ do: 'retry', after: Math.max(next, pause) }]];
}

const isOn = ({ connectionStatus: status }: Link): boolean =>
  status === 'connecting' || status === 'connected';

/** The connection is gone. What waits for it hears of that after the next try has been planned. */
const gone = (link: Link, lostBecause: string, told: LinkEffect[]): [Link, LinkEffect[]] => [
  { ...link, connectionStatus: 'disconnected', lostBecause },
  [{ do: 'close' }, ...told],
];

export function step(link: Link, event: LinkEvent, rules: LinkRules): [Link, LinkEffect[]] {
  const { connectionStatus: status, autoReconnectAttempts: attempts } = link;
  const fresh = { ...link, ...noRetry };
  switch (event.type) {
    case 'connect':
      if (isOn(link)) return [link, []];
      return [
        {
          ...link,
          connectionStatus: 'connecting',
          autoReconnectAttempts: event.again ? (attempts ?? 0) + 1 : attempts,
        },
        [{ do: 'open' }],
      ];
    case 'opened':
      return [fresh, [stop, { do: 'limit answer' }]];
    case 'answered':
      return [{ ...link, connectionStatus: 'connected' }, []];
    case 'failed': {
      const { error } = event;
      const because = error
        ? `The cloud was not reached: ${String(error)}`
        : 'The cloud was not reached in time';
      return gone(link, because, [{ do: 'tell', outcome: error ? { error } : { timeout: true, attempts } }]);
    }
    case 'late':
      return gone(fresh, 'The cloud did not answer in time', [
        { do: 'tell the end' },
        { do: 'tell', outcome: { timeout: true } },
      ]);
    case 'closed':
    case 'disconnect': {
      if (!isOn(link)) return [fresh, [stop]];
      const refused: LinkEffect = { do: 'tell', outcome: { error: new Error('Connection refused') } };
      // Who has asked for the end waits for it, and so does who has asked for a connection that never came.
      const told: LinkEffect[] = status === 'connecting' ? [refused] : [];
      if (event.type === 'disconnect' || status === 'connected') told.push({ do: 'tell the end' });
      const [next, effects] = gone(fresh, event.because, told);
      return [next, [stop, ...effects]];
    }
    case 'plan':
      return plan(link, rules);
    case 'give up':
      return [fresh, [stop]];
  }
}
