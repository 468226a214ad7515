import { io } from 'socket.io-client';

interface Events {
  opened(): void;
  /** Without an error it took too long. */
  failed(error?: Error): void;
  closed(why?: string): void;
  received(envelope: unknown): void;
}

const transports = ['websocket', 'polling'];
/** After failed tries browsers let web sockets wait, in the end longer than a try may take. Other requests go at once. */
let hasFailed = false;

/** One connection from a phone to its cloud. Whoever asks for it decides whether there is another. */
export function openLinkSocket(
  url: string,
  timeout: number,
  events: Events,
): { send(envelope: unknown): void; close(): void } {
  const socket = io(new URL(url).origin, {
    forceNew: true,
    reconnection: false,
    timeout,
    transports: hasFailed ? transports.toReversed() : transports,
    tryAllTransports: true,
  });
  hasFailed = true; // until it stands: one that is given up tells nothing
  socket.on('connect', () => {
    hasFailed = false;
    events.opened();
  });
  socket.on('connect_error', (error) => events.failed(error.message === 'timeout' ? undefined : error));
  socket.on('disconnect', (why) => events.closed(why));
  socket.on('sync', (envelope: unknown) => events.received(envelope));
  return { send: (envelope) => void socket.emit('sync', envelope), close: () => void socket.disconnect() };
}
