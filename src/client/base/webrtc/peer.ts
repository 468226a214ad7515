import { io, type Socket } from 'socket.io-client';
import { callNamespace, type CallSignal, type SignalFrom } from '../../../shared/wire/call-signal.ts';
import { Client } from '../../runtime/namespace.ts';
import { Call } from './call.ts';

/** What happens to a peer; whoever uses it fills these in. */
export interface PeerEvents {
  /** It can be called under this id. A lost connection comes back under another. */
  open?: (id: string) => void;
  call?: (call: Call) => void;
  /** With the kind of the error. */
  error?: (type: string) => void;
}

/** This browser, as others call it. */
export class Peer {
  id: string | undefined;
  readonly events: PeerEvents = {};
  /** The calls that go on or wait for an answer, the latest last. */
  readonly calls: ReadonlyMap<string, Call>;
  private readonly socket: Socket;
  private readonly configuration: RTCConfiguration;
  /** Who leaves the page hangs up: the other side would find out much later. */
  private readonly hangUp = (): void => {
    for (const call of [...this.calls.values()]) call.close();
  };

  constructor(configuration: RTCConfiguration) {
    const calls = new Map<string, Call>();
    this.calls = calls;
    this.configuration = configuration;
    this.socket = io((Client.resourceOrigin ?? location.origin) + callNamespace, { forceNew: true });
    let isLost = false;
    window.addEventListener('pagehide', this.hangUp);
    this.socket.on('connect', () => {
      isLost = false;
      this.id = this.socket.id!;
      this.events.open?.(this.id);
    });
    this.socket.on('connect_error', () => {
      if (!isLost) this.events.error?.('network'); // it goes on trying
      isLost = true;
    });
    this.socket.on('signal', ({ from, signal }: SignalFrom) => this.receive(from, signal));
    this.socket.on('gone', (id: string) => {
      const call = calls.get(id);
      if (!call) return;
      this.events.error?.('peer-unavailable');
      call.end();
    });
  }

  /** Offers the stream to another peer, and asks for what it sends. */
  call(id: string, stream: MediaStream): Call {
    const call = this.add(id, crypto.randomUUID());
    call.offer(stream);
    return call;
  }

  private add(peer: string, id: string): Call {
    const calls = this.calls as Map<string, Call>;
    const call = new Call(peer, this.configuration, {
      send: (message) => void this.socket.emit('signal', peer, { call: id, ...message } as CallSignal),
      ended: () => void calls.delete(id),
    });
    calls.set(id, call);
    return call;
  }

  private receive(from: string, signal: CallSignal): void {
    const known = this.calls.get(signal.call);
    if (known) {
      if (known.peer === from) known.receive(signal);
      return;
    }
    if (!('description' in signal) || signal.description.type !== 'offer') return; // the rest of a call that has ended
    const call = this.add(from, signal.call);
    call.receive(signal);
    this.events.call?.(call);
  }

  /** Ends all calls and takes no more. */
  close(): void {
    window.removeEventListener('pagehide', this.hangUp);
    this.hangUp();
    this.socket.disconnect();
  }
}
Client['Peer'] = Peer;
