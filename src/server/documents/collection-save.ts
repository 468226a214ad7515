import { all, breathe, type Waiting } from '../../shared/coroutine.ts';
import { sliceSize } from '../datamap/load.ts';
import { hook } from '../datamap/rows.ts';
import type { Collection } from './collection.ts';
import { withStore } from './collection-load.ts';
import type { Document } from './document.ts';
import { allLevels, type SaveOptions, type ValidationOptions } from './types.ts';

type AnyCollection = Collection<any>;

export function* save(collection: AnyCollection, { dataStore, ...options }: SaveOptions): Waiting<boolean> {
  /** The document that is being saved, for whoever hears of a failure. */
  const at: { row?: Document | undefined } = {};
  try {
    const saved = yield* withStore(collection, dataStore, () => saveDocuments(collection, options, at));
    if (!saved) collection.onError(at.row?.rowError ?? '', { source: 'save', row: at.row });
    return saved;
  } catch (error) {
    collection.onError(error, { source: 'save', row: at.row });
    return false;
  }
}

function* saveDocuments(
  collection: AnyCollection,
  options: SaveOptions,
  at: { row?: Document | undefined },
): Waiting<boolean> {
  let begun = false;
  for (const doc of collection.getLoopCollection() as Document[]) {
    if (doc.isModified()) {
      at.row = doc;
      if (!begun) yield* hook(collection, 'beforeSave');
      begun = true;
      if (!(yield* doc.save(options))) return false;
    }
    if (doc.deleted && !doc.loaded) collection.remove(doc); // one that is deleted during its save waits for the next
  }
  at.row = undefined;
  if (begun) yield* hook(collection, 'afterSave');
  return true;
}

export function* validate(collection: AnyCollection, given: ValidationOptions): Waiting<boolean> {
  const docs = collection.getLoopCollection() as Document[];
  if (!docs.length) return true;
  const options = { reason: 'save', childLevel: allLevels, ...given } as const;
  let good = true;
  for (let start = 0; start < docs.length; start += sliceSize) {
    if (start) yield* breathe();
    const results = yield* all(docs.slice(start, start + sliceSize).map((doc) => doc.validate(options)));
    good &&= results.every(Boolean);
  }
  return good;
}
