import { defineChildKind } from '../core/ui/element/build.ts';
import { DataMap } from '../datamap/datamap.ts';
import type { MapFaults } from '../datamap/ui/definition.ts';
import { Collection } from './collection.ts';
import type { Document } from './document.ts';
import type { DocumentClass, Template } from './types.ts';

/** Lets screens declare collections among their elements, and data maps become collections. */

defineChildKind(
  'Collection',
  (view, definition, parent) => new Collection(view, definition, parent) as never,
);

DataMap.documents = {
  createCollection: (app, documentClass) =>
    new Collection<any>(app, documentClass as unknown as DocumentClass),
};

/** The documents of a collection in a screen's tree. */
type ContentOf<D> = D extends { of: () => abstract new (...args: any[]) => infer I extends Document }
  ? I
  : any;

/** A collection's definition as that of a data map with the properties of its documents as columns. */
type AsMap<D> = Omit<D, 'class' | 'p'> & { readonly class: 'DataMap' } & (D extends { of: unknown }
    ? { readonly p: readonly { readonly name: keyof Template<ContentOf<D>> & string }[] }
    : unknown);
type CollectionFaults<All, D = All> = D extends { readonly class: 'Collection' }
  ? MapFaults<All, AsMap<D>>
  : never;

declare module '../core/ui/definition.ts' {
  interface Helpers {
    Collection: {
      /** `of` names the class of the documents: `() => Evento`. */
      takes: Helpers['DataMap']['takes'] & { of: () => abstract new (...args: any[]) => Document };
      becomes: Collection<any>;
    };
  }
  interface DerivedHelpers<D> {
    Collection: Collection<ContentOf<D>>;
  }
  interface TreeFaults<D> {
    collections: CollectionFaults<D>;
  }
}
