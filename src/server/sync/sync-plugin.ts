import type { Resumer, Waiting } from '../../shared/coroutine.ts';
import { valueList, type ValueOf } from '../../shared/value-list.ts';
import { raise } from '../../shared/waiting-methods.ts';
import type { SyncConnectOutcome, SyncConnectParams } from '../../shared/wire/sync-envelope.ts';
import type { SyncMessage } from '../../shared/wire/sync-message.ts';
import { classNameOf, publish } from '../core/namespace.ts';
import type { Session } from '../core/session/session.ts';
import type { Database } from '../database/database.ts';
import { openStore } from './message-store.ts';
import type { Sync } from './sync.ts';

const logLevels = valueList({ disabled: 'disabled', complete: 'complete', verbose: 'verbose' });

export interface MessagesLoading {
  query: string;
  filters: object;
}

/** Sends and receives messages of its own on a channel, and hears of its connection. */
export class SyncPlugin {
  static readonly logLevels = logLevels;

  /** Names its messages and their store; no other member of the channel has that name. */
  declare id: string;
  readonly sync: Sync;
  /** While the phone still gets stored messages, those of other sessions wait in the store, too. */
  paused = false;
  logLevel: ValueOf<typeof logLevels> = 'disabled';
  private store: Database | undefined;

  constructor(sync: Sync, id: string) {
    this.sync = sync;
    this.id = id;
  }

  get app(): Session {
    return this.sync.app;
  }

  /** Where its messages are kept: a database of its own, of the same class as the channel's. */
  get dataStore(): Database | undefined {
    const { dataStore } = this.sync;
    return (this.store ??= dataStore && openStore(this.app, classNameOf(dataStore.constructor)));
  }
  set dataStore(store: Database | string | undefined) {
    this.store = openStore(this.app, store);
  }

  // ---- Hooks ----

  beforeConnect(_params: SyncConnectParams, done?: Resumer<unknown>): Waiting<void> | void {
    done?.();
  }
  /** On the cloud it may refuse the phone. */
  onConnect(_outcome: SyncConnectOutcome, done?: Resumer<unknown>): Waiting<void> | void {
    done?.();
  }
  onDisconnect(): void {}
  /** On the cloud it may put another query in the place of the one that loads messages for the phone. */
  onMessagesLoading(_options: MessagesLoading, done?: Resumer<unknown>): Waiting<void> | void {
    done?.();
  }
  onMessageFiltering(
    _message: SyncMessage,
    _options: { match: boolean },
    done?: Resumer<unknown>,
  ): Waiting<void> | void {
    done?.();
  }
  /** From the other end of the link. A stored message counts as taken when this has ended, unless with false. */
  onProxyMessage(_message: SyncMessage): Waiting<boolean | void> | void {}
  /** From another session. */
  handleMessage(_message: SyncMessage): void {}
  /** On the phone: the cloud has a stored message. */
  onConfirmed(_message: SyncMessage): void {}
  /** On the phone: all messages of the cloud up to this one have been dealt with. */
  onSynchronized(_id: unknown): void {}

  // ---- Events of the channel ----

  *fireBeforeConnect(params: SyncConnectParams): Waiting<void> {
    yield* raise(this, 'beforeConnect', params);
  }
  *fireOnConnect(outcome: SyncConnectOutcome): Waiting<void> {
    this.note('fired onConnect event', outcome);
    if (this.sync.isClientProxy()) this.noteOutcome(outcome);
    yield* raise(this, 'onConnect', outcome);
  }
  private noteOutcome({ cancel, cancelReason, error, success }: SyncConnectOutcome): void {
    if (cancel) this.note(`connection refused by server${cancelReason ? `: ${cancelReason}` : ''}`);
    else if (error) this.note(`connection failed due to an error: ${(error as Error).message}`);
    else if (success) this.note('connection established successfully');
  }
  fireOnDisconnect(): void {
    this.note('fired onDisconnect event');
    this.onDisconnect();
  }
  *fireOnMessagesLoading(options: MessagesLoading): Waiting<void> {
    yield* raise(this, 'onMessagesLoading', options);
  }
  *fireOnMessageFiltering(message: SyncMessage, options: { match: boolean }): Waiting<void> {
    yield* raise(this, 'onMessageFiltering', message, options);
  }

  // ---- Its stored messages ----

  *deleteExpiredMessages(): Waiting<void> {
    this.note('delete expired messages');
    yield* this.sync.deleteExpiredMessages(this.id);
  }
  *sendStoredMessages(): Waiting<boolean> {
    this.note('send stored messages');
    return yield* this.sync.sendStoredMessages(this.id);
  }
  *requestStoredMessages(): Waiting<void> {
    this.note('request stored messages');
    yield* this.sync.requestStoredMessages(this.id);
  }
  *storedMessageCount(): Waiting<number> {
    return yield* this.sync.storedMessageCount(this.id);
  }
  /** On the phone: all up to that message has come. It counts when it has been dealt with, so that a phone that ends gets the rest. */
  *moveMark(lastId: number): Waiting<void> {
    if (yield* this.settled()) yield* this.sync.setSynchronized(this.id, lastId);
  }
  /** Ends when what has come so far has been dealt with; with false that does not count as synchronized. */
  // oxlint-disable-next-line require-yield -- a waiting method, as those of the plugins are
  *settled(): Waiting<boolean> {
    return true;
  }

  /** Writes a line to the console, as far as `logLevel` wants it. */
  log(message: string, ...more: unknown[]): void {
    this.note(message, ...more);
  }
  /** The same, for classes in which `log` does something else. */
  protected note(message: string, ...more: unknown[]): void {
    if (this.logLevel === 'disabled') return;
    console.log(`Sync${this.id}`, message, ...(this.logLevel === 'verbose' ? more : []));
  }
}
publish('SyncPlugin', SyncPlugin);
