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
      if (cnt.id !== 'connect' || flow.isPage) return;
      session = app.serving ? app.sessions.open('phone', address, { remoteAddress: address }) : undefined;
      if (!session) {
        log('WARN', 'A phone was refused', { address, serving: app.serving });
        phone.disconnect();
        return;
      }
      flow.isProgram = true;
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
