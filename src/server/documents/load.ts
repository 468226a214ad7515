import { addCallers } from '../../shared/callers.ts';
import { all, type Waiting } from '../../shared/coroutine.ts';
import { failureText } from '../../shared/failure-text.ts';
import { kindOf } from '../core/kind.ts';
import type { Session } from '../core/session/session.ts';
import type { Row } from '../database/model/query.ts';
import { LikeTypes } from '../datamap/qbe.ts';
import type { DataRow } from '../datamap/row.ts';
import { cacheOf } from './cache.ts';
import { gateTo } from './calls.ts';
import { showAgain } from './changes.ts';
import { Collection } from './collection.ts';
import { hasWholeKey } from './copy.ts';
import type { Document } from './document.ts';
import { tellLoaded } from './hooks.ts';
import {
  loadTypes,
  type ChildrenChoice,
  type DocumentClass,
  type LoadOptions,
  type Template,
} from './types.ts';

/** Loads run through collections: a document loads itself as the only row of one. */

const isEmpty = (value: unknown): boolean => value === null || value === undefined;

/** What a transaction reads may never come to be, and all sessions share the cache. */
const mayCache = ({ dataStore }: Document): boolean => !dataStore?.isInTransaction();

/** The key's values with commas between them; those within a value are marked. */
export function cacheIdOf(doc: Document, asLoaded = false): string {
  const keys = doc.schema.properties.filter(({ pk }) => pk);
  return keys
    .map(({ name }): unknown => (asLoaded ? doc.getOriginalValue(name) : doc.getProp(name)))
    .map((value) => (isEmpty(value) ? '' : String(value).replace(/[\\,]/g, '\\$&')))
    .join();
}

/** What a load waits and is kept under: the key, or else all values. */
const loadKeyOf = (doc: Document): string =>
  hasWholeKey(doc) ? cacheIdOf(doc) : doc.intoJSON({ childLevel: 0 });

export function* load(doc: Document, given: LoadOptions): Waiting<boolean> {
  const { dataStore, ...options } = given;
  const own = doc.intProps.dataStore;
  if (dataStore) doc.dataStore = dataStore;
  try {
    if (doc.inserted) return false;
    // What the cache keeps was loaded for others, who may see more.
    const usesCache = options.cache && !options.reload && mayCache(doc) && (doc.remote || !gateTo(doc));
    return yield* usesCache ? loadCached(doc, options) : loadNow(doc, options);
  } finally {
    if (dataStore) doc.intProps.dataStore = own;
  }
}

/** Of several loads of one document only the first asks the database; the others wait for what it brings. */
function* loadCached(doc: Document, options: LoadOptions): Generator<unknown, boolean, any> {
  const cache = cacheOf(doc.class, doc.remote);
  const whole = hasWholeKey(doc);
  const key = loadKeyOf(doc);
  for (;;) {
    const found = whole ? cache.get(key) : cache.find((copy) => copy.matches(doc));
    if (found) {
      doc.copyFrom(found, { childLevel: 0 });
      showAgain(doc);
      return yield* loadNow(doc, options);
    }
    const running = cache.running(key);
    if (!running) return yield* cache.hold(key, loadNow(doc, options));
    yield* running.ended();
  }
}

function* loadNow(doc: Document, options: LoadOptions): Generator<unknown, boolean, any> {
  const { childLevel = 0 } = options;
  if (doc.loaded && !options.reload) {
    if (!(yield* loadChildren(doc, childLevel - 1, options.wantsChildren))) return false;
    yield* tellLoaded(doc, true);
    return true;
  }
  const cache = cacheOf(doc.class, doc.remote);
  const { changes } = cache;
  const isCommitted = mayCache(doc);
  const row = yield* queryFor(doc, options);
  if (!row) return false;
  doc.stopEvents();
  try {
    doc.copyFrom(row, { childLevel, fickle: true });
    doc.setOriginal(childLevel);
    doc.loaded = true;
    yield* tellLoaded(doc, false);
  } finally {
    doc.startEvents();
    showAgain(doc);
    const id = loadKeyOf(doc);
    const wanted = doc.loaded && (options.cache || cache.get(id));
    // A save that has ended meanwhile knows better.
    if (wanted && changes === cache.changes && isCommitted && mayCache(doc)) cache.set(id, copyOf(doc));
  }
  return true;
}

/** What is kept for all sessions must not keep one of them. */
function copyOf(doc: Document): Document {
  const copy = new doc.class();
  copy.copyFrom(doc, { childLevel: 0 });
  return copy;
}

/** The one document that fits; nothing when there is none. */
function* queryFor(doc: Document, options: LoadOptions): Generator<unknown, Document | undefined, any> {
  const frozen = doc.intProps.freezeEvents;
  const collection = new Collection(doc.app);
  collection.dataStore = doc.dataStore; // it may be that of the document's own collection
  collection.rowTemplate = doc;
  doc.intProps.freezeEvents = frozen; // being a template is not for good, and loads may overlap
  doc.stopEvents();
  try {
    const byKey = hasWholeKey(doc);
    let filtered = false;
    for (const { name, pk } of doc.schema.properties) {
      const value = doc.getProp(name) as unknown;
      if (isEmpty(value) || (byKey && !pk)) continue;
      // What the query does not read restricts nothing: any row would fit.
      if (collection.query && !collection.schema!.columns[name]!.getSelectToken()) continue;
      collection.addFilter(name, value, false, options.useQBE === true);
      filtered = true;
    }
    if (!filtered) throw new Error('No property valued');
    collection.searchOptions = { likeType: LikeTypes.noLike };
    yield* collection.load({ childLevel: 0, useQBE: false, ...options, loadType: loadTypes.load });
  } finally {
    doc.startEvents();
  }
  const rows = collection.getLoopCollection() as Document[];
  if (rows.length > 1) {
    throw new Error('The document was not loaded because it has been found more than one result');
  }
  return rows[0];
}

// ---- Children ----

export function* loadChildren(
  doc: Document,
  childLevel: number,
  wantsChildren?: ChildrenChoice,
): Waiting<boolean> {
  if (doc.inserted || childLevel < 0) return false;
  const names = doc.schema.collections.map(({ name }) => name);
  const children = names
    .filter((name) => wantsChildren?.(doc, name) ?? true)
    .map((name) => doc.getColl(name));
  const isNew = children.some(({ loaded }) => !loaded);
  const options = { childLevel, wantsChildren };
  yield* all(children.map((collection) => doc.loadChildCollection(collection, options)));
  return isNew;
}

export function* loadChildCollection(
  doc: Document,
  collection: Collection,
  options: LoadOptions,
): Waiting<void> {
  if (collection.parent && (collection.parent as Document).inserted) return;
  if (!collection.loaded || options.reload) {
    doc.stopEvents();
    try {
      collection.searchOptions = { ...collection.searchOptions, likeType: LikeTypes.noLike };
      yield* collection.load({ ...options, loadType: loadTypes.loadChildCollection });
    } finally {
      doc.startEvents();
    }
    return;
  }
  const { childLevel = 0, wantsChildren } = options;
  if (childLevel <= 0) return;
  yield* all(collection.getLoopCollection().map((child) => child.load({ childLevel, wantsChildren })));
}

// ---- Many documents ----

export function* loadCollection<D extends Document>(
  documentClass: DocumentClass<D>,
  app: Session,
  template: Template<D> | DataRow | null | undefined,
  options: LoadOptions,
): Waiting<Collection<D>> {
  const collection = new Collection<D>(app);
  const example = new documentClass(app);
  const { useQBE = false } = options;
  collection.searchOptions = { likeType: useQBE ? LikeTypes.startsWith : LikeTypes.noLike };
  const isRecord = template && !kindOf(template);
  example.loadDocProp(template as Row | null | undefined, !useQBE);
  const filterBy = isRecord ? { filterBy: Object.keys(template) } : {};
  yield* example.loadCollectionByExample(collection, { ...options, ...filterBy });
  return collection;
}

export function* loadCollectionByExample(
  example: Document,
  collection: Collection<any>,
  options: LoadOptions,
): Waiting<number> {
  const { useQBE = false, filterBy } = options;
  collection.rowTemplate = example;
  collection.clearFilters();
  for (const name of filterBy ?? example.schema.properties.map((property) => property.name)) {
    const value = example.getProp(name) as unknown;
    if (!isEmpty(value)) collection.addFilter(name, value, false, useQBE);
    else if (filterBy) collection.addFilter(name, '!', false, true); // is null
  }
  yield* collection.load({ ...options, useQBE });
  return collection.length;
}

export function* loadByKey<D extends Document>(
  documentClass: DocumentClass<D>,
  app: Session,
  key: unknown,
  options: LoadOptions,
): Waiting<D | null> {
  const isTemplate = typeof key === 'object' && !Array.isArray(key) && !(key instanceof Date);
  const template = isTemplate ? (key as Row | null) : keyRecord(documentClass, [key].flat());
  const doc = new documentClass(app, template ?? undefined);
  const place = new Error('Asked here');
  try {
    yield* doc.load(options);
  } catch (error) {
    addCallers(error, place);
    app.dttobj.addWarning('', failureText(error));
  }
  return doc.loaded ? doc : null;
}

function keyRecord({ schema }: DocumentClass, values: readonly unknown[]): Row {
  const keys = schema.properties.filter(({ pk }) => pk);
  return Object.fromEntries(keys.map(({ name }, i) => [name, values[i]]));
}
