import type { Row } from '../database/model/query.ts';
import type { DataRow } from '../datamap/row.ts';
import * as rows from '../datamap/rows.ts';
import { setRowCount } from '../datamap/ui/template.ts';
import { isTaken, unlink } from './changes.ts';
import type { AddOptions, Collection } from './collection.ts';
import { identityOf } from './copy.ts';
import type { Document } from './document.ts';
import { isDocument } from './kinds.ts';
import { pairUp } from './merge.ts';
import { allLevels, type CopyOptions, type DocumentClass } from './types.ts';

/**
 * How documents come into collections and leave them. A document belongs to at most one collection; all others show it
 * through linked rows, which share its state and have a screen of their own.
 */

type AnyCollection = Collection<any>;

/** The collection to which a document belongs: it has to be in there. */
const ownerOf = ({ document: doc }: Document): AnyCollection | undefined =>
  doc.collection?.owns(doc) ? doc.collection : undefined;

export function add(collection: AnyCollection, given: Document | DataRow | Row, asked: AddOptions): Document {
  const options: AddOptions = { callerDM: collection, ...asked };
  const { innerCollection } = collection;
  if (innerCollection) {
    const { position, ...rest } = options;
    return innerCollection.add(given, position === undefined ? rest : { ...rest, callerPos: position });
  }
  const doc = isDocument(given) ? given.document : undefined;
  const before = doc && ownerOf(doc);
  const takes = options.takeOwnership ?? (!before || Boolean(collection.owner && before.owner));
  const moves = takes && before === collection;
  if (doc && takes && before) leave(doc, before, moves);
  const entry = doc ? (takes ? doc : createLinkedRow(collection, doc)) : given;
  const added = rows.add(collection, entry, options) as Document;
  for (const linked of collection.linkedDataMaps) show(linked, added, options);
  if (takes && !moves) takeOver(collection, added);
  return added;
}

/** A document that only moves to the end of its collection is not missed by anybody. */
function leave(doc: Document, collection: AnyCollection, moves: boolean): void {
  const parent = moves ? doc.parent : undefined;
  parent?.stopEvents();
  try {
    collection.remove(doc);
  } finally {
    parent?.startEvents();
  }
}

function takeOver(collection: AnyCollection, doc: Document): void {
  const { owner } = collection;
  doc.collection = collection;
  doc.parent = owner;
  if (owner) refer(doc, owner);
  if (owner && !owner.freezeEvents) owner.onChildAdded(collection, doc);
  if (!doc.oldParent) doc.oldCollection = undefined; // a move out of a list without an owner can't be taken back
  doc.markAsChanged();
}

/** A child refers to its document at once: it may be saved alone, and one that is stored has to be saved at its new place. */
function refer(child: Document, owner: Document): void {
  const { fks, pks, where } = owner.schema.collections[child.collection!.index!]!;
  for (let i = 0; i < fks.length; i++) {
    const [fk, key] = [fks[i]!, owner.getProp(pks[i]!) as unknown];
    if (key === undefined || key === null || child.getProp(fk) === key) continue;
    if (child.loaded || isTaken(child)) child.changePropDirect(fk, key);
    else child.setProp(fk, key);
  }
  if (child.loaded) return;
  // The next load would not find a new one without what the collection asks for.
  for (const name in where) if (child.getProp(name) === undefined) child.setProp(name, where[name]);
}

export const areSortedAlike = (one: AnyCollection, other: AnyCollection): boolean =>
  one === other || JSON.stringify(one.sortBy) === JSON.stringify(other.sortBy);

/** Puts a document that was added into a list that shows the same documents, and into those that show that one. */
function show(linked: AnyCollection, added: Document, options: AddOptions): void {
  // Behind pages that are not loaded yet, here as there.
  if (options.index === undefined) linked.rows.length = Math.max(linked.length, added.datamap!.length - 1);
  rows.add(linked, createLinkedRow(linked, added), placeIn(linked, added, options));
  for (const next of linked.linkedDataMaps) show(next, added, options);
}

/** Where a row that was added through one list comes into another that shows the same documents. */
function placeIn(
  linked: AnyCollection,
  added: Document,
  { callerPos, callerDM, ...options }: AddOptions,
): AddOptions {
  if (callerPos === undefined) return options;
  if (callerDM && areSortedAlike(linked, callerDM)) return { ...options, position: callerPos };
  const position = linked.sortBy.length ? linked.findRowPosition(added) : added.position;
  return { ...options, position };
}

export function createLinkedRow(collection: AnyCollection, { document: doc }: Document): Document {
  const { rowClass } = collection;
  const RowClass = !rowClass || doc instanceof rowClass ? doc.class : (rowClass as unknown as DocumentClass);
  const row = new RowClass(); // without a session: the document it shows was initialised long ago
  row.intProps = doc.intProps;
  row.uiProps = { document: doc, datamap: collection };
  if (doc.hidden) row.uiProps.hidden = true;
  (doc.intProps.refDocuments ??= []).push(row);
  return row;
}

export function remove(collection: AnyCollection, row: Document): void {
  const { document: doc } = row;
  if (collection.innerCollection) return collection.innerCollection.remove(doc);
  const place = collection.rows.indexOf(row); // the document may be there a second time
  const index = place < 0 ? collection.findDoc(row) : place;
  if (index < 0) return;
  const owned = collection.rows[index] === doc;
  removeAt(collection, index);
  const { parent } = doc;
  if (!owned || !parent || parent.freezeEvents) return;
  parent.onChildRemoved(collection, doc);
  parent.markAsChanged();
}

function removeAt(collection: AnyCollection, index: number): void {
  const row = collection.rows[index] as Document | undefined;
  if (!row) return;
  rows.remove(collection, row);
  unlink(row);
  for (const linked of collection.linkedDataMaps) removeAt(linked, index);
}

export function clear(collection: AnyCollection): void {
  if (collection.innerCollection) collection.innerCollection.clear();
  else collection.updateUI((shown) => rows.clear(shown));
}

export function merge(given: AnyCollection, source: AnyCollection, options: CopyOptions): void {
  const { collection } = given;
  const { childLevel = allLevels, fickle = false } = options;
  const before = collection.getLoopCollection() as Document[];
  const wanted = source.getLoopCollection() as Document[];
  const targets = pairUp(before, wanted, identityOf);
  collection.reuseElements(source.count);
  source.owner?.stopEvents(); // the source may lose its documents, and its owner is not to mind
  try {
    wanted.forEach((doc, i) => {
      const target = targets[i];
      target?.copyFrom(doc, options);
      for (const row of target?.refDocuments ?? []) row.updateElement(); // a form may show it by itself
      if (target) moveToEnd(collection, target);
      else if (fickle) collection.add(doc, { takeOwnership: true });
      else collection.add(doc.clone(childLevel));
    });
  } finally {
    source.owner?.startEvents();
  }
  for (const doc of before) {
    if (!targets.includes(doc)) collection.remove(doc);
  }
  given.loaded = collection.loaded = source.loaded;
  collection.removeUnusedElements();
  collection.updateUI((shown) => {
    if (shown.useWindow) setRowCount(shown, shown.uiRows.length, true);
  });
}

function moveToEnd(collection: AnyCollection, row: Document): void {
  const takeOwnership = row === row.document;
  if (!takeOwnership) collection.remove(row);
  collection.add(row, { takeOwnership });
}
