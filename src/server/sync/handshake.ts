import { run, wait, type Resumer, type Waiting } from '../../shared/coroutine.ts';
import {
  messageTypes,
  type ReadEnvelope,
  type SyncConnectOutcome,
  type SyncConnectParams,
} from '../../shared/wire/sync-envelope.ts';
import { log } from '../core/process/log.ts';
import { raiseLater } from '../core/process/turns.ts';
import { exchangeAppMessages, runInBackground } from './catch-up.ts';
import { sendHeldEnvelopes } from './envelopes.ts';
import { PerformanceLog } from './performance.ts';
import { phoneGate } from './phone-gate.ts';
import type { Sync } from './sync.ts';
import { deserializeError, serializeError } from './transport.ts';

/** How the two ends of the link come together, and part. */

/** True when the link stands, false when it may not now, nothing when the attempt has failed. */
export function* openLink(sync: Sync): Waiting<boolean | undefined> {
  if (!sync.enabled || !sync.isClientProxy() || sync.isOffline()) return false;
  if (sync.connectionStatus === 'connected') return true;
  return yield* wait<boolean | undefined>((resume) => {
    sync.connectCallbacks.push(resume as Resumer<boolean>);
    sync.phone.move({ type: 'connect' });
  });
}

export function* closeLink(sync: Sync): Waiting<void> {
  const because = 'The app has ended the connection';
  if (sync.connectionStatus === 'disconnected') return endLink(sync, because);
  yield* wait<void>((resume) => {
    sync.disconnectCallbacks.push(resume);
    endLink(sync, because);
  });
}

/** Ends the link from this side, and waits for nothing. */
export function endLink(sync: Sync, because: string): void {
  if (sync.isServer) dismissPhone(sync, because);
  else sync.phone.move({ type: 'disconnect', because });
}

function refusalIn({ error, cancelReason }: SyncConnectOutcome): string {
  if (!error) return `Connection refused by server: ${cancelReason || 'unwnown reason'}`;
  return `Connection failed due to an error: ${(error as Partial<Error>).message ?? String(error)}`;
}

// ---- On the cloud ----

export function welcomePhone(sync: Sync, { sid, cnt }: ReadEnvelope<'connect'>): void {
  // A phone can't be told who it is, and needs to say it only once.
  if (sync.isClientProxy() || (sync.isServer && sync.id === cnt.params.id)) return;
  if (cnt.serviceDisabled && !sid.febe)
    Object.defineProperty(sync, 'serviceDisabled', { value: true, enumerable: true });
  sync.febe = sid.febe === true;
  run(takePhone(sync, cnt.params), (_, error) => {
    if (error) raiseLater(sync.app, error);
  });
}

/** Makes the session that of a phone. */
function* takePhone(sync: Sync, params: SyncConnectParams): Waiting<void> {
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
  if (outcome.cancel || outcome.error) dismissPhone(sync, refusalIn(outcome));
  sendHeldEnvelopes(sync);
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
function dismissPhone(sync: Sync, because: string): void {
  if (!sync.isConnected()) return;
  sync.connectionStatus = 'disconnecting';
  sync.lostBecause = because;
  sync.sendToProxy(messageTypes.disconnect);
}

/** The phone has left, or the cloud has asked this phone to leave. */
export function handleDisconnect(sync: Sync): void {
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

export function takeAnswer(sync: Sync, outcome: SyncConnectOutcome): void {
  if (!sync.isClientProxy() || sync.connectionStatus !== 'connecting') return;
  run(beginOrGiveUp(sync, outcome), (_, error) => {
    if (error) raiseLater(sync.app, error);
  });
}

function* beginOrGiveUp(sync: Sync, { sidsrv, ...outcome }: SyncConnectOutcome): Waiting<void> {
  const { app } = sync;
  sync.perfLog.connected(outcome);
  sync.phone.noteAnswer();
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
    sendHeldEnvelopes(sync);
    runInBackground('', exchangeAppMessages(sync));
    sync.autoDisconnect();
  }
  yield* sync.fireOnConnect(outcome);
}
