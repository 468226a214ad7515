import type { Socket } from 'socket.io';
import { readPhoneContent } from '../../shared/wire/sync-envelope.ts';
import type { App, Phone } from '../app.ts';
import { log } from '../log.ts';
import type { HostSession } from '../sessions/sessions.ts';
import { beginOfSync, type Flow } from './flow.ts';

/** Joins a phone's synchronization to a session of its own, for as long as its socket is open. */
export function servePhone(socket: Socket, flow: Flow, app: App, address: string): void {
  let session: HostSession | undefined;
  const phone: Phone = {
    send: (envelope) => void socket.conn.write(`${beginOfSync}${envelope}]`),
    disconnect: () => socket.disconnect(true),
  };
  socket.on('sync', (data: unknown) => {
    const cnt = readPhoneContent(data);
    if (!cnt) return;
    if (!session) {
      if (cnt.id !== 'connect' || flow.speaker) return;
      if (!app.serving) return phone.disconnect();
      session = app.sessions.open('phone', address, { remoteAddress: address });
      // Sent away, it would be back at once. Without an answer it waits some seconds before it tries again.
      if (!session) return log('WARN', 'There was no room for a phone', { address });
      flow.admit('program');
      flow.takeText = (text) => app.synchronize(session!, phone, text);
    }
    if (cnt.id === 'disconnect') app.endLink(session);
    else app.synchronize(session, phone, cnt);
  });
  socket.on('disconnect', () => {
    if (session) app.endLink(session);
  });
}
