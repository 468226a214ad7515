import { callNamespace } from '../../../shared/wire/call-signal.ts';
import { settings } from '../../runtime/settings.ts';

/** How a browser, or the shell in its place, reaches others. */
export interface PeerOptions {
  host: string;
  port: string;
  path: string;
  secure: boolean;
  config: { iceServers: { urls: string; username: string; credential: string }[] };
}

/** The app's own machine relays calls, or else another one. */
export function peerOptions(): PeerOptions {
  const { hostname: host, port } = location;
  const { address, user: username, credential } = settings.callRelay;
  const relays = username ? [host, address].filter(Boolean) : [];
  const iceServers = relays.map((relay) => ({ urls: `turn:${relay}:3478`, username, credential }));
  return { host, port, path: callNamespace, secure: true, config: { iceServers } };
}
