import { cloneObject } from '../core/text/objects.ts';
import { Utils } from '../core/text/utils.ts';
import type { Row } from '../database/model/query.ts';
import { needsReading } from '../datamap/json.ts';
import { heldCollections } from './changes.ts';
import type { Document } from './document.ts';
import { isDocument } from './kinds.ts';
import { pairUp } from './merge.ts';
import { allLevels, type ChangeOptions, type CopyOptions, type DocumentClass } from './types.ts';

/** Copies of documents, and how a document takes over what another version of it says. */

/** Documents inside a property are shared; whatever else can be changed is copied. */
function copyValue(value: unknown): unknown {
  if (typeof value !== 'object' || value === null || isDocument(value)) return value;
  if (value instanceof ArrayBuffer) return value.slice(0);
  if (value instanceof Uint8Array) return new Uint8Array(value); // a slice of Node's buffers shares its bytes
  return cloneObject(value);
}

const childrenIn = ({ intProps }: Document, collection: string): Document[] =>
  (intProps.collections?.[collection]?.getLoopCollection() ?? []) as Document[];

export function clone<D extends Document>(doc: D, childLevel: number): D {
  const copy = new (doc.class as DocumentClass<D>)(doc.app);
  copy.copyFrom(doc, { childLevel });
  return copy;
}

export function copyFrom(doc: Document, source: Document, options: CopyOptions): void {
  const { childLevel = allLevels, fickle = false } = options;
  for (const { name } of doc.schema.properties) {
    const value = source.getProp(name) as unknown;
    doc.setProp(name, fickle ? value : copyValue(value), false);
    if (source.updated || doc.updated) doc.setOriginalValue(name, source.getOriginalValue(name));
    doc.setError(source.getError(name), name);
  }
  doc.setError(source.rowError);
  doc.updated = source.updated;
  doc.inserted = source.inserted;
  doc.deleted = source.deleted;
  if (doc.hidden !== source.hidden) doc.hidden = source.hidden;
  doc.loaded = source.loaded;
  if (childLevel <= 0) return;
  for (const { name } of doc.schema.collections) {
    const isUsed = doc.intProps.collections?.[name] ?? source.intProps.collections?.[name];
    if (!isUsed || !source.schema.getCollDefinition(name)) continue;
    doc.getColl(name).copyFromCollection(source.getColl(name), { ...options, childLevel: childLevel - 1 });
  }
}

export function duplicate<D extends Document>(doc: D, childLevel: number): D {
  const copy = clone(doc, childLevel);
  renew(copy, doc, childLevel);
  return copy;
}

/** Makes a copy a new document with keys of its own, and so its children. */
function renew(copy: Document, source: Document, childLevel: number): void {
  copy.inserted = true;
  copy.loaded = false; // else it would be saved over the one that it was made from
  for (const { name, pk, datatype, maxlength } of copy.schema.properties) {
    if (!pk) continue;
    const generate = (Utils as Record<string, unknown>)[`generateUID${maxlength}`] as
      | (() => string)
      | undefined;
    if (datatype === 'id' && generate) copy.changePropDirect(name, generate());
    if (datatype === 'ai') copy.changePropDirect(name, null); // the database gives the next
  }
  copy.reconnectFK(0);
  copy.onDuplicate(source as never);
  if (childLevel <= 0) return;
  for (const { name } of copy.schema.collections) {
    const sources = childrenIn(source, name);
    childrenIn(copy, name).forEach((child, i) => {
      if (sources[i]) renew(child, sources[i], childLevel - 1);
    });
  }
}

export function hasWholeKey(doc: Document): boolean {
  const keys = doc.getPKs();
  return keys.length > 0 && keys.every((value) => value !== null && value !== undefined);
}

/** The key by which versions of one document find each other; a document without a whole key is like no other. */
export const identityOf = (doc: Document): string | undefined =>
  hasWholeKey(doc) ? doc.getDNA() : undefined;

export function applyChanges(doc: Document, version: Document, options: ChangeOptions): void {
  const { childLevel = allLevels, patch = false, heldOnly = false } = options;
  for (const property of doc.schema.properties) {
    const { name } = property;
    const value = version.getProp(name) as unknown;
    if (!patch || value !== undefined) doc.setValue(name, value, needsReading(property));
  }
  if (childLevel <= 0) return;
  const inner = childLevel - 1;
  for (const { name } of doc.schema.collections) {
    if (heldOnly && !version.intProps.collections?.[name]) continue;
    const collection = doc.getColl(name);
    const present = collection.getLoopCollection() as Document[];
    const wanted = childrenIn(version, name);
    const targets = pairUp(
      present.filter(({ inserted }) => !inserted),
      wanted,
      identityOf,
    );
    wanted.forEach((child, i) => {
      const target = targets[i];
      if (target) target.applyChanges(child, { ...options, childLevel: inner });
      else {
        child.setInserted(true, inner - 1);
        collection.add(child, { takeOwnership: true });
      }
    });
    if (patch) continue;
    for (const child of present) if (!targets.includes(child)) child.setDeleted(true, inner - 1);
  }
}

// ---- Walks ----

export function allDocuments(doc: Document, childLevel: number): Document[] {
  const held = doc.schema.properties.map(({ name }): unknown => doc.getProp(name)).filter(isDocument);
  const children = childLevel > 0 ? heldCollections(doc) : [];
  return [doc, ...held, ...children.flatMap((collection) => collection.getAllDocuments(childLevel - 1))];
}

export function errorsOf(doc: Document, childLevel: number): string {
  const own = [...doc.schema.properties.map(({ name }) => doc.getError(name)), doc.rowError].filter(Boolean);
  const children = childLevel > 0 ? heldCollections(doc).flatMap((held) => held.getLoopCollection()) : [];
  const text = [
    ...own.map((error) => `${error}\n`),
    ...children.map((child) => (child as Document).getDocErrors(childLevel - 1)),
  ].join('');
  return text && `*** ${doc.getDNA()}\n${text}`;
}

export function debugInfo(doc: Document, row: Row, childLevel: number): Row {
  const info: Row = { ...row, _class: doc.schema.className, loaded: doc.loaded };
  if (childLevel <= 0) return info;
  for (const { name } of doc.schema.collections) {
    const collection = doc.intProps.collections?.[name];
    if (collection) info[name] = collection.getDebugInfo(childLevel - 1);
  }
  return info;
}

// ---- Changes by others ----

/** Takes what somebody has saved, if it was this document; true when it was another one. */
export function takeUpdate(doc: Document, changed: Document): boolean {
  const options = { skip: false };
  doc.onDocUpdate(changed, options);
  if (options.skip) return false;
  if (changed.inserted || changed.getDNA() !== doc.getDNA()) return true;
  if (changed.deleted) {
    doc.datamap?.remove(doc);
    doc.collection?.remove(doc.document); // a list may only show it
  } else {
    for (const name of Object.keys(changed.originalValues ?? {})) {
      doc.setValue(name, changed.getProp(name), needsReading(doc.schema.columns[name]), true);
      doc.setOriginalValue(name, doc.getProp(name));
    }
  }
  return false;
}
