import type { Server } from 'node:http';
import type { Socket } from 'node:net';
import { Crowd } from '../../shared/counts.ts';
import { lineOf } from '../../shared/line.ts';
import type { Settings } from '../settings.ts';
import type { Connection, Flow } from './flow.ts';

/** What an address may have open: far more than its sessions need, since browsers load their pages over several at once. */
const mostOf = ({ sessionsPerAddress }: Settings): number => 100 + 4 * sessionsPerAddress;

/** A connection of the network, or one of the socket side: that one has none of its own as long as each message is a request. */
type Open = Connection | Socket;

/** All connections of the server. It ends what nobody needs: the silent ones, and the oldest of an address that has too many. */
export class Connections {
  readonly #flows = new WeakMap<Open, Flow>();
  readonly #crowd: Crowd<Open>;
  readonly #silence: number;

  /** `silence` is the time in milliseconds in which a connection has to say whose it is. */
  constructor(server: Server, settings: Settings, silence: number) {
    this.#silence = silence;
    this.#crowd = new Crowd<Open>(mostOf(settings), {
      isNeeded: (open) => ['page', 'program'].includes(this.#flows.get(open)?.speaker ?? ''),
      end: (open) => ('destroy' in open ? open.destroy() : open.close(true)),
    });
    // Another server in front has many of its own, which serve everybody.
    if (!settings.behindProxy)
      server.on('connection', (socket) => this.#count(socket, socket.remoteAddress ?? ''));
  }

  flowOf(connection: Connection): Flow {
    return this.#flows.get(connection)!;
  }

  add(connection: Connection, flow: Flow, address: string): void {
    this.#flows.set(connection, flow);
    this.#count(connection, address);
    const join = () => flow.network && this.#flows.set(flow.network, flow);
    join();
    connection.on('upgrade', join);
    const silence = setTimeout(() => flow.speaker ?? connection.close(), this.#silence);
    connection.once('close', () => clearTimeout(silence));
  }

  #count(open: Open, address: string): void {
    const line = lineOf(address);
    this.#crowd.add(line, open);
    open.once('close', () => this.#crowd.delete(line, open));
  }
}
