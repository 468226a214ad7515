import type { Waiting } from '../../../shared/coroutine.ts';
import type { SyncMessage } from '../../../shared/wire/sync-message.ts';
import { later } from '../../core/process/turns.ts';
import type { Document } from '../../documents/document.ts';
import type { ChangeRecorder } from '../../documents/gateway.ts';
import { initMessage, sendMessage } from '../messages.ts';
import type { SyncDO } from './sync-do.ts';
import { contentOf, isSynchronized, replacedOf, topicsOf, type Variation } from './variations.ts';

/** Each save of a document that phones keep stores a message with what it has changed, in its own transaction. */

/** Saves tell it of every document, inside their transaction. */
export const newRecorder = (plugin: SyncDO): ChangeRecorder => ({
  record: (doc) => recordChange(plugin, doc),
  get notifyDocUpdates() {
    return plugin.notifyDocUpdates;
  },
  notifyDocUpdate: (doc, options) => plugin.notifyDocUpdate(doc, options),
});

/** What has come from phones and is recorded. */
const recorded = new WeakSet<SyncMessage>();

/** The older synchronization, as far as it takes the place of this one. */
interface OlderSync {
  readonly serverUrl?: string;
  /** Gives something when there was a change to record. */
  addVariation?(doc: Document): Waiting<unknown>;
}

export function* recordChange(plugin: SyncDO, doc: Document): Waiting<boolean> {
  if (!isSynchronized(doc)) return false;
  const older = doc.app!.syncf as OlderSync;
  if (older.serverUrl && older.addVariation) return Boolean(yield* older.addVariation(doc));
  const { inserted, updated, deleted } = doc;
  const given = doc.syncVariation as SyncMessage | undefined;
  const received = given && recorded.has(given) ? undefined : given; // what a rule changes after it is the cloud's own
  const isFromPhone = received !== undefined && !plugin.sync.isClientProxy();
  if (!(inserted || updated || deleted || isFromPhone) || (inserted && deleted)) return false;
  if (!doc.syncChanges) {
    plugin.detail(`variation not stored for document ${doc.getDNA()} because syncChanges is false`);
    return false;
  }
  const topics = yield* topicsOf(doc, received ? received.topics : '*');
  if (topics === undefined || topics === null) {
    plugin.detail(`variation not stored for document ${doc.getDNA()} because topics is undefined`);
    return false;
  }
  // What the cloud's rules did not let stand of a phone's change, the phone has to hear.
  const takenBack = isFromPhone ? replacedOf(doc, (received.body as Variation).cnt) : {};
  const cnt = deleted ? undefined : { ...contentOf(doc), ...takenBack };
  if (cnt && !Object.keys(cnt).length) return false;
  const body: Variation = {
    dna: doc.getDNA(),
    stt: inserted ? 'I' : deleted ? 'D' : 'U',
    ...(cnt ? { cnt } : {}),
  };
  const message: SyncMessage = { class: plugin.id, ttl: plugin.maxAge * 86_400, topics, body };
  if (isFromPhone) {
    recorded.add(received);
    Object.assign(message, originOf(received));
  } else if (received) {
    // The cloud has it. It learns only what the phone's own rules have changed besides.
    const more = deleted ? {} : contentOf(doc, (received.body as Variation).cnt);
    if (!Object.keys(more).length) return true;
    message.body = { ...body, stt: 'U', cnt: more };
  }
  yield* storeChange(plugin, doc, initMessage(plugin.sync, message));
  return true;
}

const originOf = ({ sender, uid, device }: SyncMessage): SyncMessage => ({
  sender,
  uid,
  device,
  fromProxy: true,
});

/**
 * A phone's change that has altered nothing on the cloud is nobody's news, but it is recorded all the same: if its answer is lost,
 * the phone sends it again, and it would be done behind newer ones.
 */
export function* leaveTrace(plugin: SyncDO, doc: Document, received: SyncMessage): Waiting<void> {
  if (!received.uid || recorded.has(received)) return;
  const body: Variation = { dna: doc.getDNA(), stt: 'U', cnt: {} };
  const ttl = plugin.maxAge * 86_400;
  yield* storeChange(plugin, doc, { ...originOf(received), class: plugin.id, ttl, topics: [], body });
}

/** Inside the save's transaction: a change that nobody else would hear of is not kept either. */
function* storeChange(plugin: SyncDO, doc: Document, message: SyncMessage): Waiting<void> {
  const { dataStore, app, sync } = plugin;
  if (!dataStore) {
    app.dttobj.addWarning('', 'SyncDO: variation not stored because dataStore is undefined');
    return;
  }
  const own = doc.dataStore;
  if (own?.schema.name !== dataStore.schema.name) {
    // Another database: no transaction holds both, so the message follows the change.
    doc.afterCommit(function* () {
      yield* sendMessage(sync, message);
    });
    return;
  }
  if (!(yield* own!.syncStoreMessage(plugin.id, message)))
    throw new Error('The change could not be recorded');
  doc.afterCommit(() => plugin.storedChanges.announce(message));
}

/** The changes of one transaction are in the store: whoever needs them hears of the last one only. */
export class StoredChanges {
  readonly #plugin: SyncDO;
  #last: SyncMessage | undefined;

  constructor(plugin: SyncDO) {
    this.#plugin = plugin;
  }
  announce(message: SyncMessage): void {
    if (!this.#last) later(this.#plugin.app, () => this.#dispatchLast());
    this.#last = message;
  }
  #dispatchLast(): void {
    const message = this.#last!;
    this.#last = undefined;
    this.#plugin.sync.dispatchMessage(message);
  }
}
