import type { SyncEnvelope } from '../../shared/wire/parent-message.ts';
import { messageTypes, readSyncContent, type SyncContents } from '../../shared/wire/sync-envelope.ts';
import { log } from '../core/process/log.ts';
import { phoneGate } from './phone-gate.ts';
import type { Sync } from './sync.ts';

/** The channel's operation for each kind of envelope. */
const operations = {
  connect: 'handleProxyConnect',
  connected: 'handleProxyConnected',
  disconnect: 'handleProxyDisconnect',
  msg: 'handleProxyMessage',
  ack: 'handleProxyMessageAcknowledgement',
  sync: 'handleProxySync',
  syncEnd: 'handleProxySyncEnd',
  topicsChg: 'handleProxyTopicsChanged',
  perfLog: 'handleProxyPerformanceLog',
} as const satisfies Record<keyof SyncContents, keyof Sync>;

/** Each takes its own kind; here they are all alike. */
type Operations = Record<(typeof operations)[keyof SyncContents], (envelope: SyncEnvelope) => void>;

/** Reads what arrives on the link, and hands it to the operation for its kind. */
export function receiveEnvelope(sync: Sync, envelope: SyncEnvelope): void {
  const { cnt } = envelope;
  const content = readSyncContent(cnt);
  if (!content) {
    if (!phoneGate.hears(sync.app, 'log')) return;
    const kind = String(cnt.id).slice(0, 20);
    return log('WARN', "A message of the link can't be read", 'Sync.onProxyMessage', { kind });
  }
  // Before it is known that a phone sits at the other end, the session's work counts as the app's own.
  if (!sync.isClientProxy() && !sync.isServer && content.id !== 'connect') return;
  (sync as Operations)[operations[content.id]]({ ...envelope, cnt: { ...cnt, ...content } });
}

/** Gives false when it did not leave now: before the link stands, only the phone's "connect" does. */
export function sendEnvelope(sync: Sync, id: string, params: unknown): boolean {
  if (sync.connectionStatus === 'connecting' && id !== messageTypes.connect) {
    sync.socketBuffer.push({ id, params });
    return false;
  }
  if (sync.isClientProxy()) return sync.phone.send({ id, params });
  if (sync.isServer) sync.app.toParent({ type: 'sync', sid: { sidsrv: sync.app.id }, cnt: { id, params } });
  return true;
}
export function sendHeldEnvelopes(sync: Sync): void {
  for (const { id, params } of sync.socketBuffer.splice(0)) sync.sendToProxy(id, params);
}
