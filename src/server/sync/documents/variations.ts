import type { Waiting } from '../../../shared/coroutine.ts';
import { isRecord } from '../../../shared/record.ts';
import type { SyncMessage } from '../../../shared/wire/sync-message.ts';
import { compareValues } from '../../core/locale/compare.ts';
import { classDT } from '../../core/locale/datatypes.ts';
import { later } from '../../core/process/turns.ts';
import type { Session } from '../../core/session/session.ts';
import type { Row } from '../../database/model/query.ts';
import { Document } from '../../documents/document.ts';
import type { ChangeRecorder } from '../../documents/gateway.ts';
import { raise } from '../../documents/hooks.ts';
import type { DocumentProperty } from '../../documents/schema.ts';
import { ServiceTypes, type DocumentClass } from '../../documents/types.ts';
import * as messages from '../messages.ts';
import { phoneGate } from '../phone-gate.ts';
import type { SyncDO } from './sync-do.ts';

/** Changes of documents that phones and the cloud keep alike: each save makes a message, stored with what it saved. */

export interface Variation {
  /** The document's identity. */
  dna: string;
  /** Inserted, updated or deleted. */
  stt: 'I' | 'U' | 'D';
  /** New values by property; with optimistic locking also those before, as "<name>_old". */
  cnt?: Row;
}

export function readVariation(body: unknown): Variation {
  const { dna, stt, cnt } = isRecord(body) ? body : {};
  const isKnown = stt === 'D' || ((stt === 'I' || stt === 'U') && isRecord(cnt));
  if (typeof dna !== 'string' || !isKnown) throw new Error('Not a change of a document');
  return { dna, stt, ...(isRecord(cnt) ? { cnt } : {}) };
}

export const isSynchronized = ({ schema }: Document | DocumentClass): boolean =>
  schema.services.includes(ServiceTypes.synchronization);

// ---- Values as they travel ----

const travelsAsText = ({ datatype }: DocumentProperty): boolean =>
  ['dt', 'bl'].includes(classDT(datatype) ?? '');

const written = (property: DocumentProperty, value: unknown, app: Session | undefined): unknown =>
  value && travelsAsText(property) ? property.valueToString(value, undefined, app) : (value ?? null);

export const read = (property: DocumentProperty, value: unknown, app: Session | undefined): unknown =>
  value && travelsAsText(property) ? property.stringToValue(value, undefined, app) : value;

/**
 * What has changed of a document; of a new one, everything.
 * @param before the values that count as known, instead of those that the document had
 */
export function contentOf(doc: Document, before?: Row): Row {
  const { schema, app, inserted } = doc;
  const isWhole = inserted && !before;
  const content: Row = {};
  for (const property of schema.properties) {
    if (!property.synchronize) continue;
    const { name } = property;
    const [present, original] = [doc.getProp(name) as unknown, doc.getOriginalValue(name) as unknown];
    if (!inserted && !before && present === original) continue; // a picture takes long to write
    const value = written(property, present, app);
    const old = isWhole ? null : before ? before[name] : written(property, original, app);
    if (!isWhole && compareValues(value, old)) continue;
    content[name] = value;
    if (schema.optimisticLocking && property.isComparable()) content[`${name}_old`] = old;
  }
  return content;
}

/** All values that travel, changed or not. */
export const valuesOf = (doc: Document): Row => contentOf(doc, {});

// ---- Making them ----

/** Saves tell it of every document, inside their transaction. */
export const newRecorder = (plugin: SyncDO): ChangeRecorder => ({
  record: (doc) => record(plugin, doc),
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

export function* record(plugin: SyncDO, doc: Document): Waiting<boolean> {
  if (!isSynchronized(doc)) return false;
  const older = doc.app!.syncf as OlderSync;
  if (older.serverUrl && older.addVariation) return Boolean(yield* older.addVariation(doc));
  const { inserted, updated, deleted } = doc;
  const received = doc.syncVariation as SyncMessage | undefined;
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
  const cnt = deleted
    ? undefined
    : { ...contentOf(doc), ...(isFromPhone ? takenBack(doc, received.body as Variation) : {}) };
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
  yield* store(plugin, doc, messages.initMessage(plugin.sync, message));
  return true;
}

const originOf = ({ sender, uid, device }: SyncMessage): SyncMessage => ({
  sender,
  uid,
  device,
  fromProxy: true,
});

/** What a phone has sent and the cloud's rules did not let stand, as it is now: the phone has to hear of it. */
function takenBack(doc: Document, { cnt = {} }: Variation): Row {
  const different = Object.entries(contentOf(doc, cnt));
  return Object.fromEntries(different.filter(([name]) => Object.hasOwn(cnt, name)));
}

/**
 * A phone's change that has altered nothing on the cloud is nobody's news, but it is recorded all the same: if its answer is lost,
 * the phone sends it again, and it would be done behind newer ones.
 */
export function* leaveTrace(plugin: SyncDO, doc: Document, received: SyncMessage): Waiting<void> {
  if (!received.uid || recorded.has(received)) return;
  const body: Variation = { dna: doc.getDNA(), stt: 'U', cnt: {} };
  const ttl = plugin.maxAge * 86_400;
  yield* store(plugin, doc, { ...originOf(received), class: plugin.id, ttl, topics: [], body });
}

export function* topicsOf(doc: Document, topics: unknown): Waiting<unknown> {
  const params = { topics };
  yield* raise(doc, 'onGetTopics', params);
  return params.topics;
}

/** Inside the save's transaction: a change that nobody else would hear of is not kept either. */
function* store(plugin: SyncDO, doc: Document, message: SyncMessage): Waiting<void> {
  const { dataStore, app, sync } = plugin;
  if (!dataStore) {
    app.dttobj.addWarning('', 'SyncDO: variation not stored because dataStore is undefined');
    return;
  }
  const own = doc.dataStore;
  if (own?.schema.name !== dataStore.schema.name) {
    // Another database: no transaction holds both, so the message follows the change.
    doc.afterCommit(function* () {
      yield* messages.sendMessage(sync, message);
    });
    return;
  }
  if (!(yield* own!.syncStoreMessage(plugin.id, message)))
    throw new Error('The change could not be recorded');
  doc.afterCommit(() => plugin.changes.tell(message));
}

/** The changes of one transaction are in the store: whoever needs them hears of the last one only. */
export class Changes {
  readonly #plugin: SyncDO;
  #last: SyncMessage | undefined;

  constructor(plugin: SyncDO) {
    this.#plugin = plugin;
  }
  tell(message: SyncMessage): void {
    if (!this.#last) later(this.#plugin.app, () => this.#leave());
    this.#last = message;
  }
  #leave(): void {
    const message = this.#last!;
    this.#last = undefined;
    this.#plugin.sync.dispatchMessage(message);
  }
}

/** Leaves out of a change what the phone's member may not see. */
export function* hideFromPhone(app: Session, message: SyncMessage): Waiting<void> {
  const replacer = yield* phoneGate.hiding(app);
  const { dna, cnt } = message.body as Variation;
  if (!replacer || !cnt) return;
  const doc = yield* Document.loadByDNA(app, dna, { skipLoad: true });
  for (const [name, value] of Object.entries(cnt)) {
    const attribute = { name: name.replace(/_old$/, ''), value };
    replacer(doc, attribute, {});
    if (attribute.value !== value) delete cnt[name];
  }
}
