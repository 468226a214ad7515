import { run, type Waiting } from '../../shared/coroutine.ts';
import type { SyncContents } from '../../shared/wire/sync-envelope.ts';
import { messageTypes } from '../../shared/wire/sync-envelope.ts';
import { log } from '../core/process/log.ts';
import { loadMessages, storeOf } from './message-store.ts';
import { openOutbox, retrySending, sendSoon } from './outbox.ts';
import type { Sync } from './sync.ts';

/**
 * How a phone gets the stored messages of the cloud. It keeps a mark for each handler: the number of the last one with which it
 * has dealt. When the link stands, it asks for what follows that; the cloud sends it, and from then on whatever is stored. When
 * nothing more follows for a moment, the cloud says how far it has come, and the phone moves its mark.
 */

/** Nobody waits for this; what fails comes again, at the latest with the next connection. */
export function runInBackground(handler: string, work: Waiting<void>): void {
  run(work, (_, error) => {
    if (error) log('WARN', `Stored messages: ${String(error)}`, 'Sync.onProxyMessage', { handler });
  });
}

// ---- On the phone ----

export function* readMark(
  sync: Sync,
  handler: string,
): Waiting<{ id: unknown; ts: Date | null | undefined }> {
  const rows = yield* loadMessages(storeOf(sync, handler), handler, { fromId: 1, toId: 1 });
  if (rows.length !== 1) throw new Error('message with id = 1 not found');
  return { id: rows[0]!.body, ts: rows[0]!.ts };
}

export function* requestStoredMessages(sync: Sync, handler: string): Waiting<void> {
  const { id: from, ts } = yield* readMark(sync, handler);
  sync.sendToProxy(messageTypes.sync, { from, ts, class: handler });
}

/** Everything up to that message has come. */
export function* moveMark(sync: Sync, { class: handler, lastId }: SyncContents['syncEnd']): Waiting<void> {
  const plugin = sync.pluginOf({ class: handler });
  yield* plugin ? plugin.moveMark(lastId) : sync.setSynchronized(handler, lastId);
}

/** The app's own messages, when the link stands. A phone whose store is taken by another window goes on without them. */
export function* exchangeAppMessages(sync: Sync): Waiting<void> {
  if (!sync.dataStore) return;
  const outbox = sync.outboxes.get('') ?? openOutbox(sync, '', 1);
  try {
    yield* sync.deleteExpiredMessages('');
    sendSoon(sync, '');
    yield* sync.requestStoredMessages('');
  } catch (error) {
    outbox.requestRetry.plan(() => runInBackground('', exchangeAppMessages(sync)));
    throw error;
  }
}

/** The cloud has a message of this phone. */
export function* forgetConfirmed(sync: Sync, uid: string): Waiting<void> {
  for (const [handler, outbox] of sync.outboxes) {
    const message = outbox.takeConfirmed(uid);
    if (!message) continue;
    sync.phone.noteTaken();
    const plugin = sync.pluginOf(message);
    plugin?.onConfirmed(message);
    // What the cloud has made of it may have come just before. A phone that ends before it has dealt with that asks again.
    yield* plugin?.settled() ?? [];
    yield* storeOf(sync, handler).syncDeleteMessages(handler, { uid });
    sync.perfLog.diffMessage(handler, 'Acknowledged');
    return;
  }
}

// ---- On the cloud ----

/** The phone has asked for what follows its mark. */
export function* answerRequest(sync: Sync, { class: handler, from }: SyncContents['sync']): Waiting<void> {
  const plugin = sync.pluginOf({ class: handler });
  if (!sync.getHandlerDataStore(handler)) return; // so nothing was ever stored
  openOutbox(sync, handler, from ?? 1);
  try {
    yield* sync.deleteExpiredMessages(handler);
    yield* plugin ? plugin.sendStoredMessages() : sync.sendStoredMessages('');
  } catch (error) {
    if (!sync.serviceDisabled) retrySending(sync, handler);
    throw error;
  }
}

// ---- On either ----

/** The phone has everything up to that message. */
export function* setSynchronized(sync: Sync, handler: string, lastId: unknown): Waiting<void> {
  if (sync.isClientProxy()) {
    const store = storeOf(sync, handler);
    yield* store.syncUpdateMessage(handler, { id: 1, body: lastId, ts: new Date() });
    sync.pluginOf({ class: handler })?.onSynchronized(lastId);
  } else if (typeof lastId === 'number' && lastId) sync.outboxes.get(handler)?.passOver(lastId);
}
