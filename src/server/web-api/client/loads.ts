import type { Waiting } from '../../../shared/coroutine.ts';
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
  const type = options.loadType === loadTypes.loadChildCollection ? 'loadChildCollection' : 'loadCollection';
  const action: Action = { type, obj: collection, options };
  if (!endpoint.supportsSort) options.clientSort = true; // read by whoever gave the options
  const path = endpoint.getResourcePath(template) + endpoint.getQBEFilters(template);
  const { body } = yield* endpoint.doHttpRequest({ method: 'GET', path }, action);
  const contentType = template.class as DocumentClass;
  return Collection.fromJSON(endpoint.app, body, { ...endpoint.readingOptions(action), contentType });
}

export function* loadChildCollection(
  endpoint: WebApiEndpoint,
  collection: AnyCollection,
  options: LoadOptions,
): Waiting<AnyCollection> {
  const { owner, index } = collection;
  const definition = owner?.schema.getCollDefinition(index!);
  if (!definition?.pks.length) throw new Error('Unable to load the collection');
  const { fks, pks, where = {} } = definition;
  const template = templateOf(collection);
  const wanted = { ...where, ...Object.fromEntries(fks.map((fk, i) => [fk, owner!.getProp(pks[i]!)])) };
  for (const [name, value] of Object.entries(wanted)) template.setProp(name, value);
  const answer = yield* endpoint.loadCollection(collection, options);
  // A server that was told of no filter gives the children of all.
  for (const child of answer.getLoopCollection() as Document[]) {
    const own = Object.entries(wanted).map(([name, value]) => [child.getProp(name) as unknown, value]);
    if (own.some(([has, wants]) => has !== null && has !== undefined && has !== wants)) answer.remove(child);
  }
  return answer;
}
