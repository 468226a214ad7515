import { wait, type Waiting } from '../../../shared/coroutine.ts';
import { isWaiting, writtenMethod } from '../../../shared/waiting-methods.ts';
import { copyQuery } from '../../datamap/copy-query.ts';
import { LikeTypes } from '../../datamap/qbe.ts';
import { cascade, heldCollections } from '../../documents/changes.ts';
import { Collection } from '../../documents/collection.ts';
import { identityOf } from '../../documents/copy.ts';
import type { Document } from '../../documents/document.ts';
import { isCollection } from '../../documents/kinds.ts';
import { allLevels, type LoadOptions } from '../../documents/types.ts';
import { newText } from '../../documents/validate.ts';
import { showsChildren, writeRows } from './body.ts';
import { ApiRefusal } from './errors.ts';
import { mayWrite } from './permissions.ts';
import { methodOf, type ActionOptions } from './request.ts';
import type { WebApiService } from './service.ts';

/** Does what a request asks for, and answers. */

type AnyCollection = Collection<any>;

// ---- The document that the address names ----

/** Gives the document its state for the save; false when the request has been answered. */
export function* prepare(service: WebApiService): Waiting<boolean> {
  const { action, request } = service;
  const { childLevel } = action.options;
  const { method } = request;
  if (method === 'POST' && !action.method) {
    action.doc = action.newDoc!;
    action.doc.setInserted(true, childLevel);
    action.doc.reconnectFK(allLevels); // a child must not go to another parent
    return true;
  }
  const { doc } = action;
  if (!doc || (method === 'GET' && !action.collection)) return true;
  const levels = method === 'DELETE' || action.method ? (childLevel ?? 0) : 0;
  let found: boolean;
  try {
    found = yield* doc.load({ childLevel: levels });
  } catch (error) {
    yield* service.sendError(400, error);
    return false;
  }
  if (!found) {
    yield* service.sendError(404, 'Document not found');
    return false;
  }
  if (method === 'DELETE') markDeleted(doc, childLevel ?? allLevels);
  else if (method !== 'GET' && !action.method) {
    const version = action.newDoc!;
    const patch = method === 'PATCH';
    yield* complete(doc, version, childLevel ?? allLevels);
    doc.applyChanges(version, { patch, heldOnly: true, ...(childLevel === undefined ? {} : { childLevel }) });
    doc.reconnectFK(allLevels); // new documents have got their keys only now
  }
  return true;
}

/**
 * What the other program can't say of a document stays: its key, and what other tables show. The collections that it names
 * are loaded, since children that it leaves out are deleted.
 */
function* complete(doc: Document, version: Document, childLevel: number): Waiting<void> {
  for (const property of doc.schema.properties) {
    const isOpen = !property.isMaster() && version.getProp(property.name) === undefined;
    if (property.pk || isOpen) version.setProp(property.name, doc.getProp(property.name), false);
  }
  version.reconnectFK(1);
  for (const { index, rows } of childLevel > 0 ? heldCollections(version) : []) {
    const present = doc.getColl(doc.schema.collections[index!]!.name);
    yield* doc.loadChildCollection(present);
    const byIdentity = new Map(present.getLoopCollection().map((child) => [identityOf(child), child]));
    for (const child of rows as Document[]) {
      const same = identityOf(child) && byIdentity.get(identityOf(child));
      if (same) yield* complete(same, child, childLevel - 1);
    }
  }
}

function markDeleted(doc: Document, childLevel: number): void {
  doc.deleted = true;
  if (childLevel <= 0) return;
  for (const { rowTemplate, rows } of heldCollections(doc)) {
    if (!rowTemplate || !mayWrite((rowTemplate as Document).class)) continue;
    for (const child of rows) if (child) markDeleted(child as Document, childLevel - 1);
  }
}

// ---- Loads ----

export function* loadDocument(service: WebApiService): Waiting<void> {
  const doc = service.action.doc!;
  if (yield* doc.load(childrenOf(service))) yield* service.sendResponse(200, service.serializeBody(doc));
  else yield* service.sendError(404, 'Document not found');
}

/** What the answer leaves out of a document is not loaded for it. */
function childrenOf(service: WebApiService): LoadOptions {
  const { childLevel } = service.action.options;
  if (childLevel === undefined) return {};
  return { childLevel, wantsChildren: (doc, name) => showsChildren(service, doc, name) };
}

/** All documents of the class, or the children of one, as far as the query wants them. */
export function* loadRows(service: WebApiService, collection: AnyCollection): Waiting<void> {
  const { options } = service.action;
  const { useQBE = false, orderBy, preCount, pagingMode, pageSize, page = 0, lastRow } = options;
  for (const [name, criteria] of Object.entries(options.filters ?? {})) {
    const column = collection.schema!.columns[name]!;
    // A text that is looked for as a whole must not be taken for a beginning.
    column.searchOptions = { likeType: useQBE ? LikeTypes.equals : LikeTypes.noLike };
    collection.addFilter(name, criteria, false, useQBE);
  }
  const load: LoadOptions = { useQBE, givesWay: true, ...childrenOf(service) };
  const total = preCount ? yield* countRows(collection, load) : undefined;
  const limit = page ? options.left : options.maxRows;
  const isPart = limit !== undefined || Boolean(options.offset);
  if (orderBy ?? isPart) load.orderBy = wholeOrder(collection, orderBy);
  if (limit !== undefined) load.maxRows = limit || 1; // for a load 0 is no limit
  if (options.offset && !page) load.offset = options.offset;
  if (pagingMode !== undefined) Object.assign(load, { pagingMode, pageSize, page, lastRow });
  yield* collection.load(load);
  if (limit === 0) collection.clear();
  service.answer.total = total;
  yield* writeRows(service, collection);
  yield* service.sendResponse(200, service.serializeBody(collection));
}

/** Rows that are equal by the order need their key, too: of them a database gives each part of a list those that it likes. */
function wholeOrder(collection: AnyCollection, orderBy: ActionOptions['orderBy']): object[] {
  const order: object[] = [...(orderBy ?? collection.sortBy)];
  const keys = collection.schema!.getColumns(true).filter(({ pk }) => pk);
  const missing = keys.filter(({ name }) => !order.some((criterion) => name in criterion));
  return [...order, ...missing.map(({ name }) => ({ [name]: 'asc' }))];
}

function* countRows(collection: AnyCollection, options: LoadOptions): Waiting<number | undefined> {
  const query = copyQuery(collection.query);
  if (typeof query !== 'object' || query?.type !== 's') return undefined;
  yield* collection.fireBeforeLoad(query, { ...options });
  collection.applyFilters(query);
  return yield* collection.calcRowCount({ ...query, schema: collection.schema! });
}

// ---- Saves and calls ----

/** Some databases cut a text that is too long, others fail, and others keep it. */
function checkLengths(doc: Document): void {
  const { properties } = doc.schema;
  for (const { name, datatype, maxlength, longest = Infinity } of doc.deleted ? [] : properties) {
    if (datatype !== 'vc' && datatype !== 'c') continue;
    const text = newText(doc, name);
    const room = maxlength || (doc.dataStore?.dialect.longestText ?? Infinity);
    // Databases count a sign that takes two places here as one.
    if (text.length <= longest && (text.length <= room || Array.from(text).length <= room)) continue;
    throw new ApiRefusal(400, 'badValueProperty', name, JSON.stringify(`${text.slice(0, 40)}…`));
  }
}

export function* save(service: WebApiService): Waiting<void> {
  const { childLevel, prefer } = service.action.options;
  const doc = service.action.doc!;
  const { inserted, deleted } = doc;
  cascade(doc, childLevel, checkLengths);
  if (!(yield* doc.save(childLevel === undefined ? {} : { childLevel })))
    return yield* service.sendError(doc.intProps.refused ? 403 : 500, doc.getDocErrors());
  const headers: Record<string, string> = inserted ? { Location: service.getDocId(doc)! } : {};
  if (deleted || prefer['return'] === 'minimal') yield* service.sendResponse(204, undefined, headers);
  else yield* service.sendResponse(inserted ? 201 : 200, service.serializeBody(doc), headers);
}

export function* call(service: WebApiService): Waiting<void> {
  const { action, app } = service;
  const { doc, class: owner, method, parameters = [] } = action;
  const { md = {} } = methodOf(action);
  const args = Array.from(
    { length: Math.max(parameters.length, md.arguments?.length ?? 0) },
    (_, i) => parameters[i],
  );
  if (!doc) args.unshift(app);
  const receiver = doc ?? owner;
  const operation = (receiver as unknown as Record<string, (...args: unknown[]) => unknown>)[method!]!;
  const takesCallback = md.async === true && writtenMethod(operation) === operation;
  let result = takesCallback
    ? yield* wait<unknown>((resume) => void operation.apply(receiver, [...args, resume]))
    : operation.apply(receiver, args);
  if (isWaiting(result)) result = yield* result;
  if (isCollection(result)) yield* writeRows(service, result);
  if (result === null || result === undefined) yield* service.sendResponse(204);
  else yield* service.sendResponse(200, service.serializeBody(result, md.returnType));
}
