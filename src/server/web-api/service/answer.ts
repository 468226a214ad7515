import { wait, type Waiting } from '../../../shared/coroutine.ts';
import { isWaiting, writtenMethod } from '../../../shared/waiting-methods.ts';
import { classDT, type DataType } from '../../core/locale/datatypes.ts';
import type { Row } from '../../database/model/query.ts';
import { copyQuery } from '../../datamap/copy-query.ts';
import { LikeTypes } from '../../datamap/qbe.ts';
import { heldCollections } from '../../documents/changes.ts';
import { Collection } from '../../documents/collection.ts';
import { identityOf } from '../../documents/copy.ts';
import type { Document } from '../../documents/document.ts';
import type { Attribute } from '../../documents/json-write.ts';
import { isCollection, isDocument } from '../../documents/kinds.ts';
import { allLevels, type DocumentClass, type LoadOptions } from '../../documents/types.ts';
import { keyPredicate, nextLink } from './links.ts';
import { documentClass, isPublished, mayRead, mayWrite } from './permissions.ts';
import { methodOf, type ActionOptions } from './request.ts';
import type { WebApiService } from './service.ts';
import { typeNames } from './values.ts';

/** Does what a request asks for, and writes the answer. */

type AnyCollection = Collection<any>;

/** What is answered at the top: selections and links belong to it alone. */
export interface Answer {
  value?: unknown;
  /** All rows that match, on whatever page. */
  total?: number | undefined;
}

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
  const { childLevel } = service.action.options;
  const doc = service.action.doc!;
  if (yield* doc.load(childLevel === undefined ? {} : { childLevel }))
    yield* service.sendResponse(200, service.serializeBody(doc));
  else yield* service.sendError(404, 'Document not found');
}

/** All documents of the class, or the children of one, as far as the query wants them. */
export function* loadRows(service: WebApiService, collection: AnyCollection): Waiting<void> {
  const { options } = service.action;
  const { useQBE = false, orderBy, childLevel, preCount, pagingMode, pageSize, page = 0, lastRow } = options;
  for (const [name, criteria] of Object.entries(options.filters ?? {})) {
    const column = collection.schema!.columns[name]!;
    // A text that is looked for as a whole must not be taken for a beginning.
    column.searchOptions = { likeType: useQBE ? LikeTypes.equals : LikeTypes.noLike };
    collection.addFilter(name, criteria, false, useQBE);
  }
  const load: LoadOptions = { useQBE, ...(childLevel === undefined ? {} : { childLevel }) };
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

export function* save(service: WebApiService): Waiting<void> {
  const { childLevel, prefer } = service.action.options;
  const doc = service.action.doc!;
  const { inserted, deleted } = doc;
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
  if (result === null || result === undefined) yield* service.sendResponse(204);
  else yield* service.sendResponse(200, service.serializeBody(result, md.returnType));
}

// ---- Bodies ----

export function bodyOf(service: WebApiService, value: unknown, datatype: unknown): Row {
  const { accept, prefer, childLevel, page, pagingMode } = service.action.options;
  service.answer.value = value;
  let body: Row;
  if (isDocument(value) || isCollection(value)) {
    body = value.intoJSON({
      ...(childLevel ? { childLevel } : {}),
      action: service.action,
      replacer: (object, attribute) => service.jsonStringifyReplacer(object, attribute),
      asString: false,
      skipEmptyColls: false,
      ...(pagingMode === undefined ? {} : { page: page ?? 0 }),
      ...(accept['metadata'] === 'full' ? { skipType: 'always' } : {}),
      skipNulls: prefer['omit-values'] === 'nulls',
      ...(isCollection(value) ? { asObject: 0 } : {}),
    }) as Row;
  } else {
    const kind = typeof datatype === 'string' ? { datatype: datatype as DataType } : {};
    body = { value: service.convertValueToJSON(value, undefined, kind) };
  }
  const context = accept['metadata'] === 'none' ? undefined : service.getContext(value, datatype);
  return context ? { '@odata.context': context, ...body } : body;
}

const classOf = (value: unknown): DocumentClass | undefined => {
  const doc = isCollection(value) ? (value.rowTemplate as Document | undefined) : value;
  return isDocument(doc) ? doc.class : undefined;
};
const lastPart = (name: string): string => name.split('.').at(-1)!;

export function contextOf(value: unknown, datatype: unknown): string | undefined {
  const owner = classOf(value);
  if (!owner) {
    const type = typeof datatype === 'string' ? typeNames[datatype as DataType] : undefined;
    return type && `Edm.${type}`;
  }
  if (!isPublished(owner)) return undefined;
  return lastPart(owner.getClassName()) + (isDocument(value) ? '/$entity' : '');
}

export function writeAttribute(
  service: WebApiService,
  object: Document | AnyCollection,
  attribute: Attribute,
): void {
  if (isDocument(object)) writeOfDocument(service, object, attribute);
  else if (attribute.name === 'rows') attribute.name = 'value';
  else if (!attribute.name && object === service.answer.value) {
    const link = nextPage(service, object);
    const { total } = service.answer;
    addFrom(attribute, [
      ...(total === undefined ? [] : [['@odata.count', total] as const]),
      ...(link ? [['@odata.nextLink', link] as const] : []),
    ]);
  }
}

function addFrom(attribute: Attribute, members: readonly (readonly [string, unknown])[]): void {
  const member = members[attribute.other ?? 0];
  if (member) [attribute.name, attribute.value] = member;
}

function writeOfDocument(service: WebApiService, doc: Document, attribute: Attribute): void {
  const { name, value } = attribute;
  const { accept, select } = service.action.options;
  const { columns } = doc.schema;
  const collection = doc.schema.getCollDefinition(name);
  if (!name) {
    const isLinked = accept['metadata'] === 'full' && (mayRead(doc.class) || mayWrite(doc.class));
    const id = isLinked ? service.getDocId(doc) : undefined;
    const link = mayWrite(doc.class) ? '@odata.editLink' : '@odata.readLink';
    if (id) {
      addFrom(attribute, [
        ['@odata.id', id],
        [link, id],
      ]);
    }
  } else if (name === '@s.type') {
    attribute.name = '@odata.type';
    if (!String(value).includes('.')) attribute.value = `${service.appName}.${String(value)}`;
  } else if (isHidden(service, doc, name)) {
    attribute.name = '';
  } else if (Object.hasOwn(columns, name)) {
    const property = columns[name]!;
    const { value: answered } = service.answer;
    const isTop = doc === answered || (doc.datamap !== undefined && doc.datamap === answered);
    const held = property.objectType ? documentClass(property.objectType) : undefined;
    if ((isTop && select && !select.includes(name)) || (property.objectType && !(held && mayRead(held))))
      attribute.name = '';
    else if (!property.objectType)
      attribute.value = service.convertValueToJSON(doc.getProp(name), value, property);
  } else if (collection) {
    const content = documentClass(collection.contentType);
    if (!content || !mayRead(content)) attribute.name = '';
  }
}

function isHidden({ hiding }: WebApiService, doc: Document, name: string): boolean {
  const probe: Attribute = { name, value: true };
  hiding?.(doc, probe, {});
  return probe.value !== true;
}

export function idOf(service: WebApiService, doc: Document): string | undefined {
  if (!isPublished(doc.class)) return undefined;
  const keys = doc.schema.properties.filter(({ pk }) => pk);
  const predicate = keyPredicate(
    keys.map(({ name, datatype, maxlength }) => ({
      name,
      // Fixed choices stand in addresses as they are stored.
      value: service.convertValueToJSON(doc.getProp(name), undefined, { datatype, maxlength }),
      isText: classDT(datatype) === 's',
    })),
  );
  const { appName } = service;
  return `${service.getUrlDomain()}/${appName}/${lastPart(doc.class.getClassName())}${predicate}`;
}

/** Where the list goes on, when its page is full and the caller wants more. */
function nextPage(service: WebApiService, collection: AnyCollection): string | undefined {
  const { action, request } = service;
  const { pagingMode, page = 0, left, maxRows }: ActionOptions = action.options;
  if (pagingMode === undefined) return undefined;
  const pageSize = collection.dataPageSize;
  const last = collection.rows[(page + 1) * pageSize - 1] as Document | undefined;
  const limit = page ? left : maxRows;
  if (!last || (limit !== undefined && limit <= pageSize)) return undefined;
  const { properties } = last.schema;
  const ordered = new Set(collection.sortBy.flatMap((criterion) => Object.keys(criterion)));
  const lastRow = Object.fromEntries(
    properties
      .filter(({ name, pk }) => pk || ordered.has(name))
      .map((property) => {
        const value = last.getProp(property.name) as unknown;
        const text = value instanceof Date ? property.valueToString(value, undefined, service.app) : value;
        return [property.name, text ?? null];
      }),
  );
  return nextLink(service.getUrlDomain(), request.url!, {
    page: page + 1,
    pageSize,
    lastRow,
    ...(limit === undefined ? {} : { left: limit - pageSize }),
  });
}
