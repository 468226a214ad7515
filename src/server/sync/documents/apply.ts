import { inFlow, run, wait, type Resumer, type Waiting } from '../../../shared/coroutine.ts';
import { nextTurn } from '../../../shared/next-turn.ts';
import type { SyncMessage } from '../../../shared/wire/sync-message.ts';
import { log } from '../../core/process/log.ts';
import type { Database } from '../../database/database.ts';
import { Document } from '../../documents/document.ts';
import { Alarm } from '../alarm.ts';
import { phoneGate } from '../phone-gate.ts';
import { storeFor } from '../store.ts';
import { topicsMatches } from '../topics.ts';
import type { SyncDO } from './plugin.ts';
import { isSynchronized, read, readVariation, topicsOf, valuesOf, type Variation } from './variations.ts';

/**
 * Puts received changes into the own database: one after the other, up to a hundred in one transaction. One that fails is
 * undone alone, and reported.
 */

/** Milliseconds until a phone whose database has failed tries again. */
const retryAfter = 5000;

interface Entry {
  /** Without one, somebody only wants to know when what came before is done. */
  message?: SyncMessage | undefined;
  done: Resumer<void>;
}

export class Inbox {
  readonly #plugin: SyncDO;
  #entries: Entry[] = [];
  #isBusy = false;
  /** Why the database takes nothing. */
  #outage: unknown;
  readonly #newLink = new Alarm();

  constructor(plugin: SyncDO) {
    this.#plugin = plugin;
  }

  /** A new connection brings everything again that was not taken. */
  reopen(): void {
    this.#outage = undefined;
    this.#newLink.stop();
  }

  /**
   * Ends when the message, and all that came before it, is safely in the database or reported. It fails when the database
   * takes nothing: then nothing that follows is taken either, for the order counts.
   */
  take(message?: SyncMessage): Waiting<void> {
    return wait<void>((done) => {
      if (this.#outage) return done(null, this.#outage);
      this.#entries.push({ message, done });
      if (this.#isBusy) return;
      this.#isBusy = true;
      // In a turn and a flow of its own: nobody else's work belongs to these transactions.
      nextTurn(() => run(this.#work(), () => (this.#isBusy = false)));
    });
  }

  *#work(): Waiting<void> {
    while (this.#entries.length) {
      yield* this.#takeBatch();
    }
  }

  #close(failure: unknown): void {
    log('WARN', `Received changes were not stored: ${String(failure)}`, 'SyncDO');
    this.#outage = failure;
    for (const { done } of this.#entries.splice(0)) done(null, failure);
    const { sync } = this.#plugin;
    if (sync.isClientProxy()) this.#newLink.set(retryAfter, () => sync.phone.move({ type: 'closed' }));
  }

  *#takeBatch(): Generator<unknown, void, any> {
    const taken: Entry[] = [];
    const next = (): Entry | undefined => {
      const entry = taken.length < this.#plugin.sync.maxMessages ? this.#entries.shift() : undefined;
      if (entry) taken.push(entry);
      return entry;
    };
    if (!(yield* this.#attempt(next, false))) {
      for (const { done } of taken) done();
      return;
    }
    // One may have failed for what the others had done or locked before it.
    for (const entry of taken) {
      const alone = [entry];
      const failure = this.#outage ?? (yield* this.#attempt(() => alone.pop(), true));
      const outage = failure && (this.#outage ?? (yield* this.#judge(entry, failure)));
      if (outage && !this.#outage) this.#close(outage);
      entry.done(null, outage);
    }
  }

  /** A change that the database refuses each time is done with; one that it can't take now comes again. */
  *#judge({ message }: Entry, failure: unknown): Generator<unknown, unknown, any> {
    const plugin = this.#plugin;
    try {
      yield* plugin.dataStore?.runSQL('select 1', true) ?? [];
    } catch {
      return failure;
    }
    if (message) plugin.fireOnError({ error: failure });
    return undefined;
  }

  /** Gives the failure for which nothing was kept. When it is the last attempt, a change may be refused. */
  *#attempt(next: () => Entry | undefined, isLast: boolean): Generator<unknown, unknown, any> {
    const batch = new Batch(this.#plugin, isLast);
    return yield* inFlow({}, batch.run(next));
  }
}

class Batch {
  readonly #plugin: SyncDO;
  readonly #isLast: boolean;
  /** By data model. */
  readonly #stores = new Map<string, Database>();
  /** What is told when the batch is committed. */
  readonly #told: (() => void)[] = [];

  constructor(plugin: SyncDO, isLast: boolean) {
    this.#plugin = plugin;
    this.#isLast = isLast;
  }

  *run(next: () => Entry | undefined): Waiting<unknown> {
    try {
      for (let entry = next(); entry; entry = next()) if (entry.message) yield* this.#take(entry.message);
      for (const store of this.#stores.values()) yield* store.commitTransaction();
    } catch (error) {
      for (const store of this.#stores.values()) {
        if (store.isInTransaction()) yield* store.rollbackTransaction();
      }
      return error;
    }
    for (const tell of this.#told) tell();
    return undefined;
  }

  *#take(message: SyncMessage): Waiting<void> {
    const plugin = this.#plugin;
    const start = Date.now();
    let failed: { error?: unknown; doc?: Document } | undefined;
    let variation: Variation | undefined;
    try {
      variation = readVariation(message.body);
      plugin.log(`process variation of document ${variation.dna}`, message);
      const doc = yield* this.#open(variation.dna);
      if (!(yield* this.#apply(doc, message, variation))) failed = { doc };
    } catch (error) {
      if (!variation || error instanceof Refusal) failed = { error };
      else throw error; // the database has failed, and may take nothing more in this transaction
    }
    if (!failed) return plugin.perfLog.variation(start);
    if (!this.#isLast) throw new Error('A change was refused');
    plugin.perfLog.variation(failed.doc ?? failed.error);
    const { sync } = plugin;
    const correction = sync.isServer && variation ? yield* this.#correction(variation) : undefined;
    this.#told.push(() => {
      plugin.fireOnError(failed);
      if (correction) sync.sendToProxy('msg', correction);
    });
  }

  /** The document as it is here, or a new one with its key. */
  *#open(dna: string): Generator<unknown, Document, any> {
    const { app } = this.#plugin;
    let doc: Document;
    try {
      doc = yield* Document.loadByDNA(app, dna, { skipLoad: true });
    } catch (error) {
      throw new Refusal((error as Error).message);
    }
    if (!isSynchronized(doc)) throw new Refusal(`${doc.schema.className} is not synchronized`);
    const model = doc.getDataModel()!;
    doc.dataStore = yield* this.#storeOf(model);
    yield* doc.load({ remote: false });
    return doc;
  }

  *#storeOf(model: string): Generator<unknown, Database, any> {
    const known = this.#stores.get(model);
    if (known) return known;
    const { dataStore, app, sync } = this.#plugin;
    // A phone's database has one writer at a time, and rules of a document may save others through the session's own object.
    const store = sync.isClientProxy()
      ? (app.getDefaultInstance(model) as Database)
      : dataStore?.schema.name === model
        ? dataStore
        : storeFor(app, model)!;
    yield* store.beginTransaction();
    this.#stores.set(model, store);
    return store;
  }

  *#apply(doc: Document, message: SyncMessage, { dna, stt, cnt = {} }: Variation): Waiting<boolean> {
    const plugin = this.#plugin;
    const { app } = plugin;
    const isPhone = plugin.sync.isClientProxy();
    doc.syncVariation = message;
    if (stt === 'D') {
      if (!doc.loaded) {
        plugin.log(`variation D of document ${dna} skipped because document not found`);
        return true;
      }
      doc.deleted = true;
    } else {
      if (doc.loaded && stt === 'I')
        plugin.log(`variation I of document ${dna} changed to U because document already exists`);
      if (!doc.loaded) {
        if (stt === 'U') plugin.log(`variation U of document ${dna} changed to I because document not found`);
        doc.inserted = true;
      }
      for (const property of doc.schema.properties) {
        const { name, synchronize } = property;
        if (!synchronize || !Object.hasOwn(cnt, name)) continue;
        doc.changePropDirect(name, read(property, cnt[name], app), true);
        // What the cloud says holds, whatever the phone had.
        const old = cnt[`${name}_old`];
        if (!isPhone && doc.loaded && stt === 'U' && old !== undefined && property.isComparable())
          doc.setOriginalValue(name, read(property, old, app));
      }
      if (!doc.isModified(0)) return true;
      // A change holds only some values. What else the document has here is no news for the cloud.
      if (isPhone)
        doc.syncVariation = { ...message, body: { dna, stt, cnt: valuesOf(doc) } satisfies Variation };
    }
    if (!(yield* doc.validate({ reason: 'sync', childLevel: 0 }))) return false;
    const options = { revalidate: false, childLevel: 0 };
    return yield* isPhone ? doc.save({ ...options, remote: false }) : phoneGate.save(doc, options);
  }

  /** The phone has saved what was refused here: it gets the document as it is, if it may have it. */
  *#correction({ dna }: Variation): Generator<unknown, SyncMessage | undefined, any> {
    const { sync, id } = this.#plugin;
    try {
      const doc = yield* this.#open(dna);
      if (!doc.loaded) return { class: id, body: { dna, stt: 'D' } satisfies Variation };
      const topics = yield* topicsOf(doc, '*');
      const message: SyncMessage = { class: id, topics, body: { dna, stt: 'I', cnt: valuesOf(doc) } };
      const options = { match: topics !== undefined && topicsMatches(topics, sync.topics) };
      yield* sync.fireOnMessageFiltering(message, options);
      return options.match ? message : undefined;
    } catch (error) {
      if (error instanceof Refusal) return undefined;
      throw error;
    }
  }
}

/** A change that will never be taken. */
class Refusal extends Error {}
