import type { ConnectorReply, ConnectorRequest } from '../../shared/wire/parent-message.ts';
import { log } from '../log.ts';

/**
 * Connectors are programs beside other people's databases and files. Each announces itself with a name and a key; a
 * request reaches the one that has both, so nobody can take another's place without knowing its key.
 */
export interface Connector {
  readonly name: string;
  readonly key: string;
  send(request: ConnectorRequest): void;
}

type Reply = (reply: ConnectorReply) => void;

interface Waiting {
  connector: Connector;
  /** The request's field that says which part of the app waits. */
  route: Pick<ConnectorReply, 'fs' | 'plugin'>;
}

export class Connectors {
  readonly #connected = new Set<Connector>();
  /** Those that the app has used: it has to hear when they go. */
  readonly #used = new Set<Connector>();
  readonly #waiting = new Map<string, Waiting>();
  readonly #toApp: Reply;

  constructor(toApp: Reply) {
    this.#toApp = toApp;
  }

  add(connector: Connector): void {
    this.#connected.add(connector);
    log('INFO', 'A connector is here', { name: connector.name });
  }

  remove(connector: Connector): void {
    this.#connected.delete(connector);
    for (const [cbid, waiting] of this.#waiting)
      if (waiting.connector === connector) this.#waiting.delete(cbid);
    if (this.#used.delete(connector)) this.#toApp({ type: 'disconnect', data: { name: connector.name } });
  }

  request(request: ConnectorRequest): void {
    const { conn, key, data } = request;
    const cbid = typeof data['cbid'] === 'string' ? data['cbid'] : undefined;
    const route: Waiting['route'] = {};
    if (typeof data['fs'] === 'string') route.fs = data['fs'];
    if (typeof data['plugin'] === 'string') route.plugin = data['plugin'];
    const connector = [...this.#connected].find((one) => one.name === conn && one.key === key);
    if (connector) {
      this.#used.add(connector);
      if (cbid) this.#waiting.set(cbid, { connector, route });
      connector.send(request);
    } else if (cbid) {
      this.#toApp({
        type: 'response',
        cbid,
        ...route,
        data: { error: `The connector ${conn} is not connected` },
      });
    }
  }

  /** Passes an answer on, when this connector was asked. */
  reply(connector: Connector, cbid: string, data: ConnectorReply['data']): void {
    const waiting = this.#waiting.get(cbid);
    if (waiting?.connector !== connector) return;
    this.#waiting.delete(cbid);
    this.#toApp({ type: 'response', cbid, ...waiting.route, data });
  }

  /** The app process that waited has ended. */
  forget(): void {
    this.#waiting.clear();
    this.#used.clear();
  }
}
