/*
 * Translates between the endpoint's general form and an older server dialect, by overriding its
 * settings, request hook, query and JSON conversion. On the way out collections take the class
 * name of their documents and values take the server's notation; on the way in both are turned
 * back, so each pair of overrides has to stay in step. Loading the module also publishes the class
 * under its name, so a bare import is enough to make it available.
 */
import type { Waiting } from '../../../shared/coroutine.ts';
import { UID20ToUID36, UID36ToUID20 } from '../../../shared/ids.ts';
import { publish } from '../../core/namespace.ts';
import type { Collection } from '../../documents/collection.ts';
import { identityOf } from '../../documents/copy.ts';
import type { Document } from '../../documents/document.ts';
import type { Attribute, JsonOptions } from '../../documents/json-write.ts';
import { isDocument } from '../../documents/kinds.ts';
import { allLevels } from '../../documents/types.ts';
import { lastPart } from '../names.ts';
import {
  isUpdate,
  WebApiEndpoint,
  type Action,
  type EndpointOptions,
  type EndpointRequest,
  type ValueKind,
} from './endpoint.ts';

/**
 * Zero, false and an empty text are values here, not nothing.
 */
const isNothing = (value: unknown): value is null | undefined => value === null || value === undefined;

/** The dialect of the older document servers. They know collections by the class of their documents. */
export class WebApiVessany extends WebApiEndpoint {
  /**
   * With supportsHierarchyInsert a new document leaves together with its children in one request,
   * instead of phase by phase.
   */
  override defaults(): EndpointOptions {
    return {
      ...super.defaults(),
      type: 'WebApiVessany',
      supportsHierarchyInsert: true,
      formats: { da: 'YYYY-MM-DD', dt: 'YYYY-MM-DD HH:mm:ss', ti: 'HH:mm:ss' },
    };
  }

  override *fireBeforeHttpRequest(request: EndpointRequest, action: Action): Waiting<void> {
    const { type, obj, options } = action;
    if (type !== 'callMethod' && 'childLevel' in options)
      request.options!.headers['child-level'] = String(options.childLevel);
    if (type === 'loadCollection' || type === 'loadChildCollection') {
      const { maxRows } = obj as Collection<any>;
      // A maxRows of 0 sets no limit. With 10, a url that has a query gets "&$top=10", one without
      // gets "?$top=10".
      if (maxRows > 0) request.url += `${request.url!.includes('?', 1) ? '&' : '?'}$top=${maxRows}`;
    }
    // An update is addressed without its key; the key travels in the body, where
    // jsonStringifyReplacer puts it.
    if (type === 'saveDocument' && request.method === 'PUT')
      request.url = this.url + this.getResourcePath(obj as Document);
    // The inherited hook runs last and so gets the request with its final url.
    yield* super.fireBeforeHttpRequest(request, action);
  }

  /** Asks for all documents by asking for those that have a key. */
  override getQBEFilters(template: Document): string {
    const { properties } = template.schema;
    const pairs = properties.flatMap(({ name, tag, datatype }) => {
      const value = template.getProp(name) as unknown;
      if (isNothing(value)) return [];
      // Wrapping and flattening treats one value and a list alike: status [1, 2] becomes "1;2".
      // Dates are written in the server's format first.
      const texts = [value]
        .flat()
        .map((one) => (one instanceof Date ? this.convertValueToJSON(one, { datatype }) : one));
      return [[tag || name, texts.join(';')]];
    });
    const key = properties.find(({ pk }) => pk);
    // Only a class without a key can still end with an empty query, and loadCollection then
    // filters the answer itself.
    if (!pairs.length && key) pairs.push([key.tag || key.name, '.']);
    // Name and value are encoded apart, so that "&" or "=" within a value can't split the pair.
    const query = pairs.map((pair) => pair.map((text) => encodeURIComponent(text!)).join('='));
    return query.length ? `?${query.join('&')}` : '';
  }

  /**
   * Incoming names: the class name becomes "rows" in a collection, and the name of the matching
   * collection in a document. The result tells whether the attribute was dealt with here.
   */
  override jsonParseReplacer(
    object: Document | Collection<any>,
    attribute: Attribute,
    options: JsonOptions,
  ): boolean {
    const { name } = attribute;
    if (!isDocument(object)) {
      if (name === classOf(object)) attribute.name = 'rows';
      return attribute.name !== name;
    }
    // The first collection of a class wins, so children of several alike collections come back in
    // that one.
    const collection = object.schema.collections.find(({ contentType }) => lastPart(contentType) === name);
    if (name.startsWith('do_')) attribute.name = '';
    else if (collection) attribute.name = collection.name;
    else return super.jsonParseReplacer(object, attribute, options);
    return true;
  }

  override jsonStringifyReplacer(
    object: Document | Collection<any>,
    attribute: Attribute,
    options: JsonOptions,
  ): boolean {
    const { name } = attribute;
    if (!isDocument(object)) {
      const className = classOf(object);
      // Without a known class the name "rows" stays.
      if (name !== 'rows' || !className) return false;
      attribute.name = className;
      return true;
    }
    const property = object.schema.columns[name];
    if (property?.pk && isUpdate(object, options)) {
      // An update carries only changes, so the key is read from the document itself, whether it
      // has changed or not.
      attribute.value = this.convertValueToJSON(object.getProp(name), property);
      return true;
    }
    const collection = object.schema.getCollDefinition(name);
    if (!collection?.contentType) return super.jsonStringifyReplacer(object, attribute, options);
    joinAlike(object, attribute, collection.contentType, options);
    return true;
  }

  override convertValueToJSON(value: unknown, kind: ValueKind): unknown {
    if (isNothing(value)) return null;
    const { datatype, maxlength } = kind;
    if (datatype === 'b') return value ? 1 : 0;
    if (datatype === 'j') return JSON.stringify(value);
    // Only ids of exactly 20 signs are rewritten to the 36-sign form; others take the inherited
    // way. convertValueFromJSON reverses this by the length 36.
    if (datatype === 'id' && maxlength === 20 && String(value).length === 20)
      return UID20ToUID36(String(value));
    return super.convertValueToJSON(value, kind);
  }
  override convertValueFromJSON(value: unknown, kind: ValueKind): unknown {
    if (isNothing(value)) return null;
    const { datatype, maxlength } = kind;
    // Strict on purpose of the notation above: the number 1 is true, anything else false.
    if (datatype === 'b') return value === 1;
    if (datatype === 'j') return this.app.locale.convertValue(value, { dstDT: 'j' }); // it comes as it was sent
    if (datatype === 'id' && maxlength === 20 && String(value).length === 36)
      return UID36ToUID20(String(value));
    return super.convertValueFromJSON(value, kind);
  }
}
publish('WebApiVessany', WebApiVessany);

function classOf({ rowTemplate }: Collection<any>): string | undefined {
  const { schema } = (rowTemplate as Document | undefined) ?? {};
  return schema && lastPart(schema.className);
}

/** Collections of one class travel under one name: the first that holds something carries the documents of all, each once. */
function joinAlike(doc: Document, attribute: Attribute, contentType: string, options: JsonOptions): void {
  const alike = doc.schema.collections.filter((other) => other.contentType === contentType);
  // Looks at the collections that the document already holds, and counts only those with rows.
  const filled = alike.filter(({ name }) => doc.intProps.collections?.[name]?.length);
  if (filled.length > 1) {
    // If "a" holds 2 children and "b" 1 of the same class, "a" carries all 3 under the class name,
    // and "b" loses its name.
    if (filled[0]!.name !== attribute.name) {
      attribute.name = '';
      return;
    }
    const children = filled.flatMap(({ name }) => doc.getColl(name).getLoopCollection() as Document[]);
    // A child that sits in several collections has one identity and is written once, at its first
    // place. Without an identity, child.document serves as the key.
    const once = new Map(children.map((child) => [identityOf(child) ?? child.document, child]));
    const { childLevel = allLevels } = options;
    // The children are one level further down, and must come as objects, not as text, to be nested
    // in the parent's JSON.
    const inner = { ...options, childLevel: childLevel - 1, asString: false };
    attribute.value = [...once.values()].map((child) => child.intoJSON(inner) as unknown);
  }
  attribute.name = lastPart(contentType);
}
