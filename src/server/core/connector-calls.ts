import { generateUID24 } from '../../shared/ids.ts';
import { nextTurn } from '../../shared/next-turn.ts';
import type { ConnectorReply, ConnectorRequest } from '../../shared/wire/parent-message.ts';
import { host } from './host.ts';

/** Calls under way to connectors, which the parent process knows by name: files, databases and plugins behind them. */

interface Call {
  connector: string;
  answer: (data: ConnectorReply['data']) => void;
}

/** By the id that the answer carries. */
const calls = new Map<string, Call>();

/** Sends a connector a command; the answer may hold a result beside an error. */
export function askConnector(
  { conn, key, data }: Omit<ConnectorRequest, 'type'>,
  answer: Call['answer'],
): void {
  const cbid = generateUID24();
  calls.set(cbid, { connector: conn, answer });
  host.send({
    type: 'ccm',
    cnt: { conn, type: 'remoteCmd', ...(key === undefined ? {} : { key }), data: { ...data, cbid } },
  });
}

/** Sends a connector a command and gives its result. */
export function callConnector(request: Omit<ConnectorRequest, 'type'>): Promise<unknown> {
  return new Promise((resolve, reject) =>
    askConnector(request, ({ result, error }) => {
      if (error) reject(new Error(error));
      else resolve(result);
    }),
  );
}

/** Takes a connector's answer; one that nobody waits for is dropped. */
export function answerCall({ cbid = '', data }: ConnectorReply): void {
  const call = calls.get(cbid);
  calls.delete(cbid);
  call?.answer(data);
}

/** Ends what waits for a connector that is gone. */
export function endCalls({ data: { name } }: ConnectorReply): void {
  for (const [cbid, { connector, answer }] of calls) {
    if (connector !== name) continue;
    calls.delete(cbid);
    nextTurn(() => answer({ error: 'Remote connector disconnected' }));
  }
}
