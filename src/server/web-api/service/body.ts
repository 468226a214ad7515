import { breathe, type Waiting } from '../../../shared/coroutine.ts';
import { isRecord } from '../../../shared/record.ts';
import { classDT, type DataType } from '../../core/locale/datatypes.ts';
import type { Row } from '../../database/model/query.ts';
import { sliceSize } from '../../datamap/load.ts';
import type { Collection } from '../../documents/collection.ts';
import type { Document } from '../../documents/document.ts';
import { rowsOn, type Attribute, type JsonOptions } from '../../documents/json-write.ts';
import { isCollection, isDocument } from '../../documents/kinds.ts';
import type { DocumentClass } from '../../documents/types.ts';
import { lastPart } from '../names.ts';
import { keyPredicate, nextLink } from './links.ts';
import { documentClass, isPublished, mayRead, mayWrite } from './permissions.ts';
import type { ActionOptions } from './request.ts';
import type { WebApiService } from './service.ts';
import { typeNames } from './values.ts';

/** What answers hold: documents, lists and values in the form of the protocol. */

type AnyCollection = Collection<any>;

/** What is answered at the top: selections and links belong to it alone. */
export interface Answer {
  value?: unknown;
  /** All rows that match, on whatever page. */
  total?: number | undefined;
  /** The documents of the list, as far as they are written already. */
  written?: readonly unknown[];
}

function formOf(service: WebApiService): JsonOptions {
  const { accept, prefer, childLevel } = service.action.options;
  return {
    ...(childLevel ? { childLevel } : {}),
    action: service.action,
    replacer: (object, attribute) => service.jsonStringifyReplacer(object, attribute),
    asString: false,
    skipEmptyColls: false,
    ...(accept['metadata'] === 'full' ? { skipType: 'always' } : {}),
    skipNulls: prefer['omit-values'] === 'nulls',
  };
}

const pageOf = ({ pagingMode, page = 0 }: ActionOptions): number | undefined =>
  pagingMode === undefined ? undefined : page;

/** Writes the documents of a list before the body is made of them: there may be so many that others have to have their turn. */
export function* writeRows(service: WebApiService, collection: AnyCollection): Waiting<void> {
  const form = formOf(service);
  const written: unknown[] = [];
  service.answer.value = collection;
  for (const row of rowsOn(collection, pageOf(service.action.options))) {
    if (!row) continue;
    written.push((row as Document).intoJSON(form));
    if (written.length % sliceSize === 0) yield* breathe();
  }
  service.answer.written = written;
}

/** A body with a long list leaves as text, which is made in pieces for the same reason: the host would write it all at once. */
export function* readyToLeave(body: unknown): Waiting<unknown> {
  if (!isRecord(body) || !Array.isArray(body['value']) || body['value'].length <= sliceSize) return body;
  const { value, ...others } = body;
  const pieces: string[] = [];
  for (let start = 0; start < value.length; start += sliceSize) {
    pieces.push(JSON.stringify(value.slice(start, start + sliceSize)).slice(1, -1));
    yield* breathe();
  }
  const around = JSON.stringify({ ...others, value: 0 });
  return `${around.slice(0, -'0}'.length)}[${pieces.join()}]}`;
}

export function bodyOf(service: WebApiService, value: unknown, datatype: unknown): Row {
  const { options } = service.action;
  const { answer } = service;
  const written = answer.value === value ? answer.written : undefined;
  answer.value = value;
  let body: Row;
  if (isCollection(value)) {
    body = value.intoJSON({ ...formOf(service), asObject: 0, page: pageOf(options), written }) as Row;
  } else if (isDocument(value)) {
    body = value.intoJSON(formOf(service)) as Row;
  } else {
    const kind = typeof datatype === 'string' ? { datatype: datatype as DataType } : {};
    body = { value: service.convertValueToJSON(value, undefined, kind) };
  }
  const context = options.accept['metadata'] === 'none' ? undefined : service.getContext(value, datatype);
  return context ? { '@odata.context': context, ...body } : body;
}

const classOf = (value: unknown): DocumentClass | undefined => {
  const doc = isCollection(value) ? (value.rowTemplate as Document | undefined) : value;
  return isDocument(doc) ? doc.class : undefined;
};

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
  } else if (isHidden(service, doc, name) || (collection && !showsChildren(service, doc, name))) {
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
  }
}

export function showsChildren(service: WebApiService, doc: Document, name: string): boolean {
  const content = documentClass(doc.schema.getCollDefinition(name)!.contentType);
  return content !== undefined && mayRead(content) && !isHidden(service, doc, name);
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
