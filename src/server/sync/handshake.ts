import { run, type Waiting } from '../../shared/coroutine.ts';
import type { SyncEnvelope } from '../../shared/wire/parent-message.ts';
import {
  messageTypes,
  readSyncContent,
  type ReadEnvelope,
  type SyncConnectOutcome,
  type SyncConnectParams,
  type SyncContents,
} from '../../shared/wire/sync-envelope.ts';
import { log } from '../core/process/log.ts';
import { raiseLater } from '../core/process/turns.ts';
import * as catchUp from './catch-up.ts';
import type { Sync } from './sync.ts';
import { PerformanceLog } from './performance.ts';
import { phoneGate } from './phone-gate.ts';
import { deserializeError, serializeError } from './transport.ts';

/** What arrives on the link, and how its two ends come together. */

/** The channel's operation for each kind of envelope. */
const takers = {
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
type Takers = Record<(typeof takers)[keyof SyncContents], (envelope: SyncEnvelope) => void>;

export function receive(sync: Sync, envelope: SyncEnvelope): void {
  const { cnt } = envelope;
  const content = readSyncContent(cnt);
  if (!content) {
    if (!phoneGate.hears(sync.app, 'log')) return;
    const kind = String(cnt.id).slice(0, 20);
    return log('WARN', "A message of the link can't be read", 'Sync.onProxyMessage', { kind });
  }
  // Before it is known that a phone sits at the other end, the session's work counts as the app's own.
  if (!sync.isClientProxy() && !sync.isServer && content.id !== 'connect') return;
  (sync as Takers)[takers[content.id]]({ ...envelope, cnt: { ...cnt, ...content } });
}

function begin(sync: Sync, work: Waiting<void>): void {
  run(work, (_, error) => {
    if (error) raiseLater(sync.app, error);
  });
}

/** Ends the link from this side. */
export function endLink(sync: Sync, because: string): void {
  if (sync.isServer) dismiss(sync, because);
  else sync.phone.move({ type: 'disconnect', because });
}

function refusalIn({ error, cancelReason }: SyncConnectOutcome): string {
  if (!error) return `Connection refused by server: ${cancelReason || 'unwnown reason'}`;
  return `Connection failed due to an error: ${(error as Partial<Error>).message ?? String(error)}`;
}

// ---- On the cloud ----

export function connect(sync: Sync, { sid, cnt }: ReadEnvelope<'connect'>): void {
  // A phone can't be told who it is, and needs to say it only once.
  if (sync.isClientProxy() || (sync.isServer && sync.id === cnt.params.id)) return;
  if (cnt.serviceDisabled && !sid.febe)
    Object.defineProperty(sync, 'serviceDisabled', { value: true, enumerable: true });
  sync.febe = sid.febe === true;
  begin(sync, welcome(sync, cnt.params));
}

/** Makes the session that of a phone. */
function* welcome(sync: Sync, params: SyncConnectParams): Waiting<void> {
  const { app } = sync;
  const { timeZone, dateFormat, timeFormat, language, uuid, ...own } = params;
  sync.perfLog = new PerformanceLog(sync);
  Object.assign(sync, own, { isServer: true, connectionStatus: 'connecting' });
  Object.assign(app.locale, definedOf({ dateFormat, timeFormat }));
  if (timeZone && isTimeZone(timeZone)) app.locale.timeZone = timeZone;
  Object.assign(app.device, definedOf({ language, uuid }));

  const outcome: SyncConnectOutcome = { cancel: false };
  try {
    outcome.entered = yield* phoneGate.enter(app, sync.connectOptions);
  } catch (error) {
    // A phone that is told of an error gives up until its app starts again. Without an answer it comes back.
    log('WARN', `A phone's login could not be checked: ${String(error)}`, 'Sync.handleProxyConnect');
    return app.terminate({ force: true });
  }
  try {
    yield* sync.fireOnConnect(outcome);
  } catch (error) {
    outcome.error ??= error;
  }
  if (app.terminating || !sync.isServer) return; // the phone has gone meanwhile
  if (outcome.error) outcome.error = serializeError(outcome.error);
  sync.connectionStatus = 'connected';
  sync.sendToProxy(messageTypes.connected, { ...outcome, sidsrv: app.id });
  if (outcome.cancel || outcome.error) dismiss(sync, refusalIn(outcome));
  sync.sendBuffer();
  sync.onTopicsChanged(undefined);
}

const definedOf = (values: Record<string, unknown>): Record<string, unknown> =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined));

function isTimeZone(name: string): boolean {
  try {
    new Intl.DateTimeFormat('en', { timeZone: name });
    return true;
  } catch {
    return false;
  }
}

/** Asks the phone to leave. */
function dismiss(sync: Sync, because: string): void {
  if (!sync.isConnected()) return;
  sync.connectionStatus = 'disconnecting';
  sync.lostBecause = because;
  sync.sendToProxy(messageTypes.disconnect);
}

/** The phone has left, or the cloud has asked this phone to leave. */
export function disconnect(sync: Sync): void {
  if (sync.isClientProxy())
    return sync.phone.move({ type: 'closed', because: 'The cloud has ended the connection' });
  if (sync.connectionStatus !== 'disconnecting') sync.lostBecause = 'The phone has left';
  sync.connectionClosed();
  sync.fireOnDisconnect();
  sync.isServer = false;
}

export function changeTopics(sync: Sync, topics: unknown): void {
  if (!sync.isServer) return;
  const old = sync.topics;
  sync.topics = topics;
  sync.onTopicsChanged(old);
}

// ---- On the phone ----

export function connected(sync: Sync, outcome: SyncConnectOutcome): void {
  if (sync.isClientProxy() && sync.connectionStatus === 'connecting') begin(sync, accept(sync, outcome));
}

function* accept(sync: Sync, { sidsrv, ...outcome }: SyncConnectOutcome): Waiting<void> {
  const { app } = sync;
  sync.perfLog.connected(outcome);
  sync.phone.greeted();
  if (outcome.error) outcome.error = deserializeError(outcome.error);
  if (outcome.cancel || outcome.error) {
    const msg = refusalIn(outcome);
    sync.switchOff(msg);
    app.dttobj.addWarning(
      '',
      'synchronization has been disabled because the connection could not be established',
    );
    app.analytics.logException({ msg, ...(outcome.error ? { stack: (outcome.error as Error).stack } : {}) });
  } else {
    sync.sessid = sidsrv;
    outcome.success = true;
    sync.sendBuffer();
    catchUp.follow('', catchUp.catchUp(sync));
    sync.autoDisconnect();
  }
  yield* sync.fireOnConnect(outcome);
}
