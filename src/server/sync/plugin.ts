import type { Resumer, Waiting } from '../../shared/coroutine.ts';
import { valueList, type ValueOf } from '../../shared/value-list.ts';
import type { SyncConnectOutcome, SyncConnectParams } from '../../shared/wire/sync-envelope.ts';
import type { SyncMessage } from '../../shared/wire/sync-message.ts';
import { classNameOf, publish } from '../core/namespace.ts';
import type { Session } from '../core/session/session.ts';
import type { Database } from '../database/database.ts';
import type { Sync } from './channel.ts';
import { ask } from './events.ts';
import { storeFor } from './store.ts';

const logLevels = valueList({ disabled: 'disabled', complete: 'complete', verbose: 'verbose' });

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
    return (this.store ??= dataStore && storeFor(this.app, classNameOf(dataStore.constructor)));
  }
  set dataStore(store: Database | string | undefined) {
    this.store = storeFor(this.app, store);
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
  onMessageFiltering(_message: SyncMessage, _options: { match: boolean }, done?: Resumer<unknown>): void {
    done?.();
  }
  /** From the other end of the link. */
  onProxyMessage(_message: SyncMessage): void {}
  /** From another session. */
  handleMessage(_message: SyncMessage): void {}

  // ---- Events of the channel ----

  *fireBeforeConnect(params: SyncConnectParams): Waiting<void> {
    yield* ask(this, 'beforeConnect', params);
  }
  *fireOnConnect(outcome: SyncConnectOutcome): Waiting<void> {
    this.note('fired onConnect event', outcome);
    if (this.sync.isClientProxy()) this.noteOutcome(outcome);
    yield* ask(this, 'onConnect', outcome);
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
  *fireOnMessageFiltering(message: SyncMessage, options: { match: boolean }): Waiting<void> {
    yield* ask(this, 'onMessageFiltering', message, options);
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
