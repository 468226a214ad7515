import { io, type Socket } from 'socket.io-client';
import type { UiCommand } from '../../shared/wire/ui-command.ts';
import { Client } from './namespace.ts';
import { deleteCookie } from './page.ts';
import { realizeOfflineScreen } from './start.ts';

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
    leaveField();
  });
  if (replacement) socket.on('connect', () => location.reload());
  Client.socket = socket;
  const send = (events: UiCommand[]): void => void socket.emit('appmsg', { appid, sid, events });
  Client.proxy = {
    send(_, events) {
      if (replacement) return keepTyped(events);
      send(events);
      const typed = events[0]?.id === 'onStart' ? takeTyped() : [];
      if (typed.length) send(typed);
    },
  };
  socket.emit('asid', { sid, acid, cid, appname });
}

// ---- What somebody was typing when the connection got lost: the page keeps it until it has started anew ----

const typedKey = 'typed';

/** A field tells what it holds when it is left. Passwords are not kept. */
function leaveField(): void {
  const field = document.activeElement as HTMLInputElement | null;
  if (field?.type !== 'password') field?.blur();
}
function keepTyped(events: UiCommand[]): void {
  const typed = events.filter(({ id }) => id === 'chgProp');
  if (typed.length) sessionStorage.setItem(typedKey, JSON.stringify([...takeTyped(), ...typed]));
}
function takeTyped(): UiCommand[] {
  const typed = JSON.parse(sessionStorage.getItem(typedKey) ?? '[]') as UiCommand[];
  sessionStorage.removeItem(typedKey);
  return typed;
}
