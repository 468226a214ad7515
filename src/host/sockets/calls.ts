import type { Server } from 'socket.io';
import { Pace } from '../../shared/counts.ts';
import { callNamespace, type CallSignal } from '../../shared/wire/call-signal.ts';
import type { Settings } from '../settings.ts';

/** Lets browsers find each other for a call. They know each other's ids from the session that they share. */
export function serveCalls(io: Server, { eventsPerSecond }: Settings): void {
  const calls = io.of(callNamespace);
  calls.on('connection', (socket) => {
    const pace = new Pace(eventsPerSecond);
    socket.on('signal', (to: unknown, signal: Partial<CallSignal> | null) => {
      if (!pace.allows(1)) return socket.disconnect(true);
      const other = typeof to === 'string' ? calls.sockets.get(to) : undefined;
      if (other) other.emit('signal', { from: socket.id, signal });
      else socket.emit('gone', signal?.call);
    });
  });
}
