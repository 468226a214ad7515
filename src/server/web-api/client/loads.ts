/*
 * Gets documents from a REST server as a new Collection. A load picks its way in ask and goes
 * through the endpoint's own methods, so a subclass can replace each step. The row template of the
 * given collection carries the criteria: path and query are built from it, and a child load first
 * writes the owner's keys into it. What the query could not say is checked afterwards on the
 * answer, where keepOnly removes documents that don't fit.
 */
import type { Waiting } from '../../../shared/coroutine.ts';
import { compareValues } from '../../core/locale/compare.ts';
import { classDT } from '../../core/locale/datatypes.ts';
import type { DataColumn } from '../../datamap/columns.ts';
import type { ColumnFilter } from '../../datamap/qbe.ts';
import { filtersElsewhere } from '../../documents/collection-load.ts';
import { Collection } from '../../documents/collection.ts';
import type { Document } from '../../documents/document.ts';
import { newFromJson } from '../../documents/json-read.ts';
import { loadTypes, type DocumentClass, type LoadOptions } from '../../documents/types.ts';
import type { Action, WebApiEndpoint } from './endpoint.ts';

/** Documents from a REST server. It is expected to give the children down to the wanted level with them. */

type AnyCollection = Collection<any>;

const templateOf = (collection: AnyCollection): Document => collection.rowTemplate as Document;

export function* load(
  endpoint: WebApiEndpoint,
  collection: AnyCollection,
  options: LoadOptions,
): Waiting<AnyCollection> {
  const answer = yield* ask(endpoint, collection, options);
  answer.setLoaded(options.childLevel ?? 0, true);
  return answer;
}

/**
 * The child collection is tested first because only its own way ties the rows to the owner. A
 * plain load asks for a single document if the template yields a path with its key, and for a list
 * otherwise.
 */
function ask(
  endpoint: WebApiEndpoint,
  collection: AnyCollection,
  options: LoadOptions,
): Waiting<AnyCollection> {
  const template = templateOf(collection);
  if (options.loadType === loadTypes.loadChildCollection)
    return endpoint.loadChildCollection(collection, options);
  return options.loadType === loadTypes.load && endpoint.getResourcePath(template, true)
    ? endpoint.loadDocument(template, options)
    : endpoint.loadCollection(collection, options);
}

export function* loadDocument(
  endpoint: WebApiEndpoint,
  doc: Document,
  options: LoadOptions,
): Waiting<AnyCollection> {
  const action: Action = { type: 'loadDocument', obj: doc, options };
  const path = endpoint.getResourcePath(doc, true);
  const { body } = yield* endpoint.doHttpRequest({ method: 'GET', path }, action);
  // The single document is wrapped in a collection, so that load can treat both kinds of answer
  // alike.
  const answer = new Collection<any>(endpoint.app, doc.class);
  answer.add(newFromJson(doc.class, endpoint.app, body, endpoint.readingOptions(action)));
  return answer;
}

export function* loadCollection(
  endpoint: WebApiEndpoint,
  collection: AnyCollection,
  options: LoadOptions,
): Waiting<AnyCollection> {
  const template = templateOf(collection);
  // Child loads end up here too, and the action keeps their type so that the request hooks can
  // tell them apart.
  const type = options.loadType === loadTypes.loadChildCollection ? 'loadChildCollection' : 'loadCollection';
  const action: Action = { type, obj: collection, options };
  // The flag must go into the given object itself; set on a copy, it would not reach the caller.
  if (!endpoint.supportsSort) options.clientSort = true; // read by whoever gave the options
  const filters = endpoint.getQBEFilters(template);
  const path = endpoint.getResourcePath(template) + filters;
  const { body } = yield* endpoint.doHttpRequest({ method: 'GET', path }, action);
  const contentType = template.class as DocumentClass;
  const answer = Collection.fromJSON(endpoint.app, body, { ...endpoint.readingOptions(action), contentType });
  // An empty query means that the server was told nothing, so the comparison happens here.
  if (!filters) keepOnly(answer, plainValues(collection));
  return answer;
}

/** A server that was told of no filter gives all documents. What it doesn't say of one speaks for that. */
function keepOnly(
  answer: AnyCollection,
  wanted: readonly (readonly [name: string, values: readonly unknown[]])[],
): void {
  for (const doc of answer.getLoopCollection() as Document[]) {
    // Each name must fit, and one of its values is enough. With a in [1, 2] and b in [3], a
    // document {a: 2, b: 3} stays, {a: 2, b: 4} goes, and {a: 1} without b stays.
    const fits = wanted.every(([name, values]) => {
      const own = doc.getProp(name) as unknown;
      return own === undefined || values.some((value) => compareValues(own, value));
    });
    if (!fits) answer.remove(doc);
  }
}

/** The values that the filters of a list ask for, without those that are search texts. */
const plainValues = (collection: AnyCollection): [name: string, values: readonly unknown[]][] =>
  filtersElsewhere(collection).flatMap(([column, filters]) =>
    filters.flatMap((filter): [string, readonly unknown[]][] => {
      // A filter with `or`, or one without plain values, drops out here, so no document is removed
      // on its account.
      const values = filter.or ? undefined : valuesOf(column, filter);
      return values ? [[column.name, values]] : [];
    }),
  );

function valuesOf(column: DataColumn, { v, qbe }: ColumnFilter): readonly unknown[] | undefined {
  if (typeof v !== 'string') return v;
  if (classDT(column.datatype) === 's') {
    // With qbe only an id can still be exact: "A1" is, while "<5" or "A1;A2" is a search.
    const isExact = !qbe || (column.datatype === 'id' && !/^[<>#=.!]|;/.test(v));
    return isExact ? [v] : undefined;
  }
  // The converted value is returned, not the text, since it is compared with what getProp gives.
  const value = column.stringToValue(v);
  return column.valueToString(value) === v ? [value] : undefined; // else it is a part of a date, a range or the like
}

export function* loadChildCollection(
  endpoint: WebApiEndpoint,
  collection: AnyCollection,
  options: LoadOptions,
): Waiting<AnyCollection> {
  const { owner, index } = collection;
  const definition = owner?.schema.getCollDefinition(index!);
  // Without an owner or key columns nothing would limit the rows to one parent.
  if (!definition?.pks.length) throw new Error('Unable to load the collection');
  const { fks, pks, where = {} } = definition;
  const template = templateOf(collection);
  // Keys are paired by position: fks ["orderId"] and pks ["id"] of an owner with id 7 give
  // {orderId: 7}. They come last and so win over a `where` of the same name.
  const wanted = { ...where, ...Object.fromEntries(fks.map((fk, i) => [fk, owner!.getProp(pks[i]!)])) };
  // This has to precede loadCollection, which reads the template for its path and filters. The
  // template keeps the values afterwards.
  for (const [name, value] of Object.entries(wanted)) template.setProp(name, value);
  const answer = yield* endpoint.loadCollection(collection, options);
  // Checked even if a query was sent: with orderId 7 wanted, a row that says 8 is removed.
  keepOnly(
    answer,
    Object.entries(wanted).map(([name, value]) => [name, [value]]),
  );
  return answer;
}
