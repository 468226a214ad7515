import { breathe, run, wait, type Waiting } from '../../shared/coroutine.ts';
import { nextTurn } from '../../shared/next-turn.ts';
import { messageTypes } from '../../shared/wire/sync-envelope.ts';
import type { SyncMessage } from '../../shared/wire/sync-message.ts';
import { log } from '../core/process/log.ts';
import type { Database } from '../database/database.ts';
import { Single } from '../database/connection/single.ts';
import { Alarm, Retry } from './alarm.ts';
import { raiseOnMessageFiltering } from './hooks.ts';
import { loadMessages, readerOf } from './message-store.ts';
import type { Sync } from './sync.ts';
import { topicsMatches } from './topics.ts';

/** The cloud tells a phone how far it is when nothing has followed for so many milliseconds. */
const quietTime = 200;

/** For either end whose database has failed. */
const storeRetry = (): Retry => new Retry(1000, 10_000);

/**
 * The stored messages of one handler, on their way to the other end of the link over one connection. They leave from the store
 * alone, in the order of their numbers, each once: whoever stores one only says that there is more. So none is passed by that
 * was numbered early and committed late, and no change overtakes an older one.
 */
export class Outbox {
  readonly #sync: Sync;
  readonly #handler: string;
  /** The number of the last message that was sent or passed over. */
  last: number;
  #isClosed = false;
  readonly #sending = new Single();
  /** More was stored while the others were being sent. */
  #hasMore = false;
  /** On the phone: those that the cloud has not confirmed, by `uid`. */
  readonly unconfirmed = new Map<string, SyncMessage>();
  #whenConfirmed: (() => void) | undefined;
  readonly #announcement = new Alarm();
  /** The phone knows that the cloud has a change, whose way back begins in one of the next turns. */
  #awaitsMore = false;
  /** When to send again what a failing database has held up. */
  readonly retry = storeRetry();
  /** On the phone: when to ask again for the cloud's messages. */
  readonly requestRetry = storeRetry();

  constructor(sync: Sync, handler: string, last: number) {
    this.#sync = sync;
    this.#handler = handler;
    this.last = last;
  }

  /** The connection has ended, or the other end wants to begin elsewhere. */
  close(): void {
    this.#isClosed = true;
    this.#announcement.stop();
    this.retry.stop();
    this.requestRetry.stop();
    this.#whenConfirmed?.();
  }

  get #isOpen(): boolean {
    return !this.#isClosed && this.#sync.connectionStatus === 'connected';
  }

  /** False when that goes on already, or when the link has ended before. */
  *sendAll(store: Database): Waiting<boolean> {
    if (!this.#sending.running) return yield* this.#sending.run(this.#send(store));
    this.#hasMore = true;
    return false;
  }
  /** Waits until what goes on has ended; false when nothing does. */
  *ended(): Waiting<boolean> {
    const isSending = this.#sending.running;
    if (isSending) yield* this.#sending.ended();
    return isSending;
  }

  *#send(store: Database): Generator<unknown, boolean, any> {
    const [sync, handler] = [this.#sync, this.#handler];
    const plugin = sync.pluginOf({ class: handler });
    this.#announcement.stop(); // a phone that is told so forgets which of its own changes are still to come back
    this.#awaitsMore = false;
    sync.perfLog.diffLoadingStart(handler);
    let failure: unknown;
    try {
      do {
        this.#hasMore = false;
        const end = yield* store.syncSettledId(handler, this.last);
        // Until its own changes are answered, a phone takes them for newer than what comes. So what is done of them comes first.
        if (sync.isServer) {
          yield* sync.arrivals.settled();
          yield* plugin?.settled() ?? [];
        }
        while (this.#isOpen && this.last < end) yield* this.#sendPage(store, end);
        if (!this.#isOpen) return false;
      } while (this.#hasMore);
    } catch (error) {
      failure = error;
      throw error;
    } finally {
      sync.perfLog.diffLoadingEnd(handler, failure);
    }
    this.retry.reset();
    if (plugin) plugin.paused = false;
    if (sync.isServer) this.#announce();
    return true;
  }

  *#sendPage(store: Database, end: number): Generator<unknown, void, any> {
    const [sync, handler] = [this.#sync, this.#handler];
    const { maxMessages } = sync;
    const start = performance.now();
    const messages = yield* loadMessages(store, handler, {
      top: maxMessages,
      fromId: this.last + 1,
      toId: end,
      ...(sync.isServer ? { topics: sync.topics } : {}),
    });
    sync.perfLog.diffQuery(handler, start);
    for (const [i, message] of messages.entries()) {
      if (i) yield* breathe();
      if (!sync.isServer) yield* this.#waitForRoom();
      if (!this.#isOpen) return;
      if (sync.isServer) yield* this.#sendToPhone(message);
      else this.#sendToCloud(message);
      this.last = message.id!;
    }
    if (messages.length < maxMessages) this.last = end;
  }

  // ---- To the cloud ----

  /** No more messages are under way to the cloud than one load brings: it has to store them all. */
  *#waitForRoom(): Generator<unknown, void, any> {
    while (this.unconfirmed.size >= this.#sync.maxMessages && this.#isOpen) {
      yield* wait<void>((resume) => {
        this.#whenConfirmed = () => {
          this.#whenConfirmed = undefined; // several may be confirmed in one turn
          nextTurn(() => resume());
        };
      });
    }
  }

  #sendToCloud(message: SyncMessage): void {
    this.unconfirmed.set(message.uid!, message);
    this.#sync.sendToProxy(messageTypes.msg, { ...message, ack: true });
    this.#sync.perfLog.diffMessage(this.#handler, 'Sent');
  }

  /** Gives the message that the cloud has confirmed, if it is one of these. */
  takeConfirmed(uid: string): SyncMessage | undefined {
    const message = this.unconfirmed.get(uid);
    this.unconfirmed.delete(uid);
    if (message) this.#whenConfirmed?.();
    return message;
  }

  // ---- To a phone ----

  *#sendToPhone(message: SyncMessage): Generator<unknown, void, any> {
    const [sync, handler] = [this.#sync, this.#handler];
    const options = { match: topicsMatches(message.topics, sync.topics) };
    yield* raiseOnMessageFiltering(sync, message, options);
    // The app hears of its own messages when it makes them. Documents come back: the order of all changes is the cloud's.
    const isForPhone = options.match && (handler !== '' || message.sender !== sync.senderId);
    if (isForPhone) sync.sendToProxy(messageTypes.msg, message);
    sync.perfLog.diffMessage(handler, isForPhone ? 'Sent' : 'Skipped');
  }

  /** The phone has everything up to this message. */
  passOver(lastId: number): void {
    if (this.last > lastId) return;
    this.last = lastId;
    this.#announce();
  }
  /** A change of the phone is being confirmed. */
  awaitMore(): void {
    this.#awaitsMore = true;
  }
  #announce(): void {
    this.#announcement.set(quietTime, () => {
      if (this.#awaitsMore) {
        this.#awaitsMore = false; // nothing may come of it
        return this.#announce();
      }
      this.#sync.sendToProxy(messageTypes.syncEnd, { class: this.#handler, lastId: this.last });
    });
  }
}

/** From now on the handler's messages leave in order behind the last one. */
export function openOutbox(sync: Sync, handler: string, last: number): Outbox {
  sync.outboxes.get(handler)?.close();
  const outbox = new Outbox(sync, handler, last);
  sync.outboxes.set(handler, outbox);
  return outbox;
}

/** The connection has ended. */
export function closeOutboxes(sync: Sync): void {
  const outboxes = [...sync.outboxes.values()];
  sync.outboxes.clear();
  for (const outbox of outboxes) outbox.close();
}

/** Sends what is stored and was not sent yet. False when that goes on already, or when the link does not stand. */
export function* sendStoredMessages(sync: Sync, handler: string): Waiting<boolean> {
  if (sync.isClientProxy()) sync.checkConnection();
  const store = readerOf(sync, handler);
  if (sync.connectionStatus !== 'connected') return false;
  const outbox = sync.outboxes.get(handler) ?? openOutbox(sync, handler, 1);
  return yield* outbox.sendAll(store);
}

/** Something was stored that the other end of the link may need. */
export function sendSoon(sync: Sync, handler: string): void {
  if (sync.isServer && !sync.outboxes.has(handler)) return; // it comes when the phone has said what it has
  // In a turn of its own: the caller may still be inside a transaction.
  nextTurn(() => sendInBackground(sync, handler));
}

function sendInBackground(sync: Sync, handler: string): void {
  run(sendStoredMessages(sync, handler), (_, error) => {
    if (!error) return;
    log('WARN', `Stored messages could not be sent: ${String(error)}`, 'Sync.sendStoredMessages', {
      handler,
    });
    retrySending(sync, handler);
  });
}

export function retrySending(sync: Sync, handler: string): void {
  if (sync.app.terminating) return; // the phone comes back to another session, and nobody would end this
  sync.outboxes.get(handler)?.retry.plan(() => sendInBackground(sync, handler));
}
