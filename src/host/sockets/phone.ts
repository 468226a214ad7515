import type { Socket } from 'socket.io';
import type { SyncEnvelope } from '../../shared/wire/parent-message.ts';
import type { App, Phone } from '../app.ts';
import { log } from '../log.ts';
import type { HostSession } from '../sessions/sessions.ts';
import type { Flow } from './flow.ts';

/** Joins a phone's synchronization to a session of its own, for as long as its socket is open. */
export function servePhone(socket: Socket, flow: Flow, app: App, address: string): void {
  let session: HostSession | undefined;
  const phone: Phone = {
    send: (envelope) => socket.emit('sync', envelope),
    disconnect: () => socket.disconnect(true),
  };
  socket.on('sync', (data: unknown) => {
    const cnt = readContent(data);
    if (!cnt) return;
    if (!session) {
      if (cnt.id !== 'connect' || flow.speaker) return;
      if (!app.serving) return phone.disconnect();
      session = app.sessions.open('phone', address, { remoteAddress: address });
      // Sent away, it would be back at once. Without an answer it waits some seconds before it tries again.
      if (!session) return log('WARN', 'There was no room for a phone', { address });
      flow.speaker = 'program';
    }
    if (cnt.id === 'disconnect') app.endLink(session);
    else app.synchronize(session, phone, cnt);
  });
  socket.on('disconnect', () => {
    if (session) app.endLink(session);
  });
}

/** Only what a phone says itself: which session it means, and in which mode, is for the host to say. */
function readContent(data: unknown): SyncEnvelope['cnt'] | undefined {
  const { cnt } = (data ?? {}) as { cnt?: { id?: unknown; params?: unknown } | null };
  return typeof cnt?.id === 'string' ? { id: cnt.id, params: cnt.params } : undefined;
}
