import { io } from 'socket.io-client';
import { client } from './connection.ts';

/** A script of its own: only launchers that preview apps load the socket client. */
client.open = (server) => io(server, { forceNew: true, reconnectionAttempts: 5 });
