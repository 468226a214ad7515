import { defineChildKind } from '../core/ui/element/build.ts';
import { DataMap } from '../datamap/datamap.ts';
import { Collection } from './collection.ts';
import './document.ts';
import type { DocumentClass } from './types.ts';

/** Lets screens declare collections among their elements, and data maps become collections. */

defineChildKind(
  'Collection',
  (view, definition, parent) => new Collection(view, definition, parent) as never,
);

DataMap.documents = {
  createCollection: (app, documentClass) =>
    new Collection<any>(app, documentClass as unknown as DocumentClass),
};

declare module '../core/ui/definition.ts' {
  interface Helpers {
    Collection: { takes: Helpers['DataMap']['takes']; becomes: Collection<any> };
  }
}
