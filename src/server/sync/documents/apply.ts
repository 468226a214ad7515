import type { Waiting } from '../../../shared/coroutine.ts';
import type { SyncMessage } from '../../../shared/wire/sync-message.ts';
import type { Database } from '../../database/database.ts';
import type { Row } from '../../database/model/query.ts';
import { needsReading } from '../../datamap/json.ts';
import { Document } from '../../documents/document.ts';
import { loadMessages, openStore } from '../message-store.ts';
import { phoneGate } from '../phone-gate.ts';
import { topicsMatches } from '../topics.ts';
import type { Entry } from './inbox.ts';
import { leaveTrace } from './record.ts';
import type { SyncDO } from './sync-do.ts';
import {
  isSynchronized,
  readValue,
  readVariation,
  replacedOf,
  topicsOf,
  valuesOf,
  type Variation,
} from './variations.ts';

/** Received changes that are put into the own databases together, or not at all. */
export class Batch {
  readonly #plugin: SyncDO;
  readonly #isLast: boolean;
  /** By data model. */
  readonly #stores = new Map<string, Database>();
  /** On a phone: the changes that it keeps for the cloud. No more are made while the batch's transaction is open. */
  #kept: SyncMessage[] | undefined;
  /** What is told when the batch is committed. */
  readonly #told: (() => void)[] = [];

  constructor(plugin: SyncDO, isLast: boolean) {
    this.#plugin = plugin;
    this.#isLast = isLast;
  }

  /** Gives the failure for which nothing was kept. */
  *run(next: () => Entry | undefined): Waiting<unknown> {
    try {
      for (let entry = next(); entry; entry = next())
        if (entry.message) yield* this.#takeChange(entry.message);
      for (const store of this.#stores.values()) yield* store.commitTransaction();
    } catch (error) {
      yield* this.#rollBack();
      return error;
    }
    for (const tell of this.#told) tell();
    return undefined;
  }

  *#rollBack(): Waiting<void> {
    for (const store of this.#stores.values()) {
      try {
        if (store.isInTransaction()) yield* store.rollbackTransaction();
      } catch {
        // The connection is lost, and the transaction with it.
      }
    }
  }

  /** What has failed for no fault of the changes, be it that a save or a hook has caught it. */
  get passingFailure(): unknown {
    return [...this.#stores.values()].find((store) => store.passingFailure)?.passingFailure;
  }

  *#takeChange(given: SyncMessage): Waiting<void> {
    const message = { ...given }; // each attempt records its own
    const plugin = this.#plugin;
    const { sync } = plugin;
    const start = Date.now();
    let failed: { error?: unknown; doc?: Document } | undefined;
    let variation: Variation | undefined;
    try {
      variation = readVariation(message.body);
      plugin.log(`process variation of document ${variation.dna}`, message);
      const doc = yield* this.#openDocument(variation.dna);
      if (!(yield* this.#applyChange(doc, message, variation))) failed = { doc };
      else if (!sync.isClientProxy()) yield* leaveTrace(plugin, doc, message); // also when the phone has just left
    } catch (error) {
      if (!variation || error instanceof ChangeRefusal) failed = { error };
      else throw error; // the database has failed, and may take nothing more in this transaction
    }
    if (!failed) return plugin.perfLog.variation(start);
    const { passingFailure } = this;
    if (passingFailure) throw passingFailure;
    if (!this.#isLast) throw new Error('A change was refused');
    plugin.perfLog.variation(failed.doc ?? failed.error);
    const correction = sync.isServer && variation ? yield* this.#currentState(message, variation) : undefined;
    this.#told.push(() => {
      plugin.fireOnError(failed);
      if (correction) sync.sendToProxy('msg', correction);
    });
  }

  /** The document as it is here, or a new one with its key. */
  *#openDocument(dna: string): Generator<unknown, Document, any> {
    const { app } = this.#plugin;
    let doc: Document;
    try {
      doc = yield* Document.loadByDNA(app, dna, { skipLoad: true });
    } catch (error) {
      throw new ChangeRefusal((error as Error).message);
    }
    if (!isSynchronized(doc)) throw new ChangeRefusal(`${doc.schema.className} is not synchronized`);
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
        : openStore(app, model)!;
    this.#stores.set(model, store);
    yield* store.beginTransaction();
    return store;
  }

  /**
   * What a phone has changed of the document since the change that comes. As long as it stands, it is newer, and comes itself
   * later: a phone's own changes come back to it, too, since the cloud orders them all.
   */
  *#changedSince({ uid }: SyncMessage, dna: string): Generator<unknown, Variation[], any> {
    const { sync, id, dataStore, confirmed } = this.#plugin;
    if (!sync.isClientProxy() || !dataStore) return [];
    const store = this.#stores.get(dataStore.schema.name!) ?? dataStore;
    this.#kept ??= yield* loadMessages(store, id, { fromId: 2 });
    const returned = this.#kept.find((one) => one.uid === uid);
    if (returned) {
      // So the cloud has it, even if that answer was lost.
      confirmed.set(uid!, returned);
      yield* store.syncDeleteMessages(id, { uid: uid! });
    }
    const waiting = this.#kept.filter((one) => !confirmed.has(one.uid!));
    const own = [...confirmed.values()];
    const place = own.findIndex((one) => one.uid === uid);
    return [...(place < 0 ? [] : own.slice(place + 1)), ...waiting]
      .map(({ body }) => body as Variation | undefined)
      .filter((change) => change?.dna === dna) as Variation[];
  }

  *#applyChange(doc: Document, message: SyncMessage, { dna, stt, cnt = {} }: Variation): Waiting<boolean> {
    const since = yield* this.#changedSince(message, dna);
    const opposite = stt === 'D' ? 'I' : 'D';
    if (doc.loaded === (opposite === 'I') && since.some((change) => change.stt === opposite)) return true;
    if (stt !== 'D' && !Object.keys(cnt).length) return true; // nothing in it is for this phone
    const newer = new Set(doc.loaded ? since.flatMap(({ cnt: own }) => standing(doc, own)) : []);
    const plugin = this.#plugin;
    const isPhone = plugin.sync.isClientProxy();
    if (!isPhone && !doc.loaded && stt === 'U') {
      // A change holds a few values. With them alone the document would come back for everybody.
      doc.setError('The document was not saved, since somebody else has deleted it');
      return false;
    }
    doc.syncVariation = message;
    if (stt === 'D') {
      if (!doc.loaded) {
        plugin.log(`variation D of document ${dna} skipped because document not found`);
        return true;
      }
      doc.deleted = true;
    } else {
      this.#setValues(doc, { dna, stt, cnt }, newer);
      if (!doc.isModified(0)) return true;
      // A change holds only some values. What else the document has here is no news for the cloud.
      if (isPhone)
        doc.syncVariation = { ...message, body: { dna, stt, cnt: valuesOf(doc) } satisfies Variation };
    }
    if (!(yield* doc.validate({ reason: 'sync', childLevel: 0 }))) return false;
    const options = { revalidate: false, childLevel: 0 };
    return yield* isPhone ? doc.save({ ...options, remote: false }) : phoneGate.save(doc, options);
  }

  #setValues(doc: Document, { dna, stt, cnt = {} }: Variation, newer: ReadonlySet<string>): void {
    const plugin = this.#plugin;
    const { app } = plugin;
    if (doc.loaded && stt === 'I')
      plugin.log(`variation I of document ${dna} changed to U because document already exists`);
    if (!doc.loaded) {
      if (stt === 'U') plugin.log(`variation U of document ${dna} changed to I because document not found`);
      doc.inserted = true;
    }
    for (const property of doc.schema.properties) {
      const { name, synchronize } = property;
      if (!synchronize || !Object.hasOwn(cnt, name) || newer.has(name)) continue;
      doc.setValue(name, readValue(property, cnt[name], app), needsReading(property), true);
      if (plugin.sync.isClientProxy()) continue; // what the cloud says holds, whatever the phone had
      const old = cnt[`${name}_old`];
      if (doc.loaded && stt === 'U' && old !== undefined && property.isComparable())
        doc.setOriginalValue(name, readValue(property, old, app));
    }
  }

  /** The phone has saved what does not hold here: it gets the document as it is, if it may have it. */
  *#currentState({ uid }: SyncMessage, { dna }: Variation): Generator<unknown, SyncMessage | undefined, any> {
    const { sync, id } = this.#plugin;
    try {
      const doc = yield* this.#openDocument(dna);
      if (!doc.loaded) return { class: id, uid, body: { dna, stt: 'D' } satisfies Variation };
      const topics = yield* topicsOf(doc, '*');
      const message: SyncMessage = { class: id, uid, topics, body: { dna, stt: 'I', cnt: valuesOf(doc) } };
      const options = { match: topics !== undefined && topicsMatches(topics, sync.topics) };
      yield* sync.fireOnMessageFiltering(message, options);
      return options.match ? message : undefined;
    } catch (error) {
      if (error instanceof ChangeRefusal) return undefined;
      throw error;
    }
  }
}

/** Which of the values the document still has. */
function standing(doc: Document, values: Row = {}): string[] {
  const replaced = replacedOf(doc, values);
  return Object.keys(values).filter((name) => !Object.hasOwn(replaced, name));
}

/** A change that will never be taken. */
class ChangeRefusal extends Error {}
