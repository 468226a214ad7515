import { io, type Socket } from 'socket.io-client';
import type { UiCommand } from '../../shared/wire/ui-command.ts';
import type { UiEvent } from '../../shared/wire/ui-event.ts';
import { Client } from './namespace.ts';
import { deleteCookie } from './page.ts';
import { realizeOfflineScreen } from './start.ts';
import { tellTyped, Typed, watchTyping } from './typed.ts';

/** The connection to the host. A lost one is replaced; the page then starts anew and finds its session. */

interface AppSocket extends Socket {
  reconnecting?: boolean;
}

export function initSocket(sid: string, cid?: string, acid?: string, appid?: string): void {
  const appname = Client.resourceName ?? location.pathname.split('/')[1] ?? '';
  const replacement = Boolean(Client.socket);
  const socket: AppSocket = io(Client.resourceOrigin ?? location.origin, {
    forceNew: replacement,
    // Requests are for networks without sockets: what a page says while it goes gets lost in them.
    transports: ['websocket', 'polling'],
    tryAllTransports: true,
    timeout: 10_000, // an attempt on a dead line finds no way when that comes back
  });
  socket.on('redirect', (address: string) => {
    Client.terminating = true; // a reconnection would call the page back
    sessionStorage.clear();
    deleteCookie('sid');
    deleteCookie('cid');
    Client.mainFrame.history.restart(address);
  });
  socket.on('appmsg', ({ content }: { content: UiCommand[] }) => Client.mainFrame.processRequest(content));
  socket.on('disconnect', () => {
    if (socket.reconnecting || Client.terminating) return;
    if (acid || appid) return Client.mainFrame.terminate();
    realizeOfflineScreen();
    Client.proxy = undefined;
    socket.reconnecting = true;
    socket.close();
    socket.reconnecting = false;
    initSocket(sid, cid, acid, appid);
    tellTyped();
  });
  Client.socket = socket;
  const typed = new Typed(sid);
  const send = (events: readonly UiEvent[]): void => {
    // The page that starts anew brings along what was typed until then, and nothing else.
    if (!replacement) socket.emit('appmsg', { appid, sid, events }, () => typed.forget(events));
    typed.keep(events);
  };
  Client.proxy = {
    send(_, events) {
      send(events as UiEvent[]);
      if (events[0]?.id === 'onStart' && typed.events.length) send(typed.events);
    },
  };
  // The page that starts anew says whose it is. If this one did so, too, both would be sent away, one from the other's way.
  if (replacement) socket.on('connect', () => location.reload());
  else {
    watchTyping(Client.mainFrame.life.signal);
    socket.emit('asid', { sid, acid, cid, appname });
  }
}
