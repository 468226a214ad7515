import { classDT } from '../core/locale/datatypes.ts';
import type { Row } from '../database/model/query.ts';
import type { Collection } from './collection.ts';
import type { Document } from './document.ts';
import { isDocument } from './kinds.ts';
import type { Slices } from './slices.ts';
import type { DocumentProperty } from './schema.ts';
import { allLevels, type DocumentClass } from './types.ts';

/**
 * The form in which documents and their children travel: properties and collections by name, "@s.…" for the state,
 * "@o.…" for the values before a change, "@e.…" for errors. Without options it holds values and errors only.
 */

export interface JsonOptions {
  /** Leaves out the state; a reader ignores it. So do the next ones with what they name. */
  skipStatus?: boolean;
  /** "always", or "base": left out where the collection's class says it. */
  skipType?: boolean | 'always' | 'base';
  skipNulls?: boolean;
  skipOriginals?: boolean;
  skipEmptyColls?: boolean;
  skipErrors?: boolean;
  /** Levels of collections; all of them without it. */
  childLevel?: number;
  /** false gives the object. */
  asString?: boolean;
  /** Down to this level collections become objects with "rows"; 0 is the outermost. */
  asObject?: number | undefined;
  /** Only this page of a collection. */
  page?: number | undefined;
  /** The documents of a collection, when they are written already. */
  written?: readonly unknown[] | undefined;
  /** Gives keys other names and values, drops and adds some. */
  replacer?: Replacer | undefined;
  /** The class of a collection's documents. */
  contentType?: DocumentClass | undefined;
  /** Gets the lists inside, which are read or written later. */
  slices?: Slices;
  /** Set for what is read inside a collection. */
  child?: boolean;
  /** Hears of each key that means nothing to the class; without it they are kept apart. */
  onUnknown?: (name: string) => void;
  /** Set while only this key is looked for; set when the keys have been replaced already. */
  findAttr?: string | undefined;
  justReplaced?: boolean;
  [more: string]: unknown;
}

/** One key of an object; with an empty name and `other`, the place for a further one. */
export interface Attribute {
  name: string;
  value?: unknown;
  other?: number;
}

export type Replacer = (
  object: Document | Collection<any>,
  attribute: Attribute,
  options: JsonOptions,
) => void;

export const states = ['inserted', 'updated', 'deleted', 'loaded', 'hidden'] as const;

const defaults = {
  skipStatus: true,
  skipType: 'base',
  skipNulls: true,
  skipOriginals: true,
  skipEmptyColls: true,
  skipErrors: false,
  childLevel: allLevels,
  asString: true,
} satisfies JsonOptions;

export function documentToJson(doc: Document, given: JsonOptions): unknown {
  const { asString, ...options } = { ...defaults, ...given, asString: given.asString ?? true };
  const json = objectOf(doc, { ...options, asString: false });
  return asString ? JSON.stringify(json) : json;
}

function objectOf(doc: Document, options: JsonOptions): Row {
  const {
    skipStatus,
    skipNulls,
    skipOriginals,
    skipEmptyColls,
    skipErrors,
    childLevel = allLevels,
  } = options;
  const json: Row = {};
  if (!skipStatus) for (const state of states) json[`@s.${state}`] = doc[state];
  if (needsType(doc, options)) json['@s.type'] = doc.schema.className;
  if (!skipErrors && doc.rowError) json['@s.error'] = doc.rowError;
  const originals = skipOriginals ? undefined : doc.originalValues;
  for (const property of doc.schema.properties) {
    const { name } = property;
    const value = encoded(doc, property, doc.getProp(name), options);
    if (value !== null || !skipNulls) json[name] = value;
    const error = skipErrors ? '' : doc.getError(name);
    if (error) json[`@e.${name}`] = error;
    if (originals && Object.hasOwn(originals, name)) {
      json[`@o.${name}`] = encoded(doc, property, originals[name], options);
    }
  }
  if (childLevel > 0) {
    const inner = { ...options, childLevel: childLevel - 1 };
    for (const { name } of doc.schema.collections) {
      const collection = doc.intProps.collections?.[name];
      if (!collection || (!collection.length && (skipEmptyColls || !collection.loaded))) continue;
      json[name] = collectionToJson(collection, inner);
    }
  }
  replaceKeys(doc, json, options);
  return json;
}

/** The type is left out where the reader knows it from the collection. */
function needsType(doc: Document, { skipType }: JsonOptions): boolean {
  if (skipType === 'always') return false;
  if (skipType !== 'base') return true;
  const { datamap } = doc;
  if (!datamap) return false;
  const template = (datamap as Collection<any>).rowTemplate as Document | undefined;
  return template?.schema.className !== doc.schema.className;
}

function encoded(doc: Document, property: DocumentProperty, value: unknown, options: JsonOptions): unknown {
  if (value === undefined) return null;
  if (!value) return value;
  if (isDocument(value)) return objectOf(value, options);
  const kind = classDT(property.datatype);
  return kind === 'dt' || kind === 'bl' ? property.valueToString(value, undefined, doc.app) : value;
}

/** The documents of a collection, or those of one page. */
export const rowsOn = ({ rows, length, dataPageSize }: Collection<any>, page?: number): unknown[] =>
  page === undefined ? rows.slice(0, length) : rows.slice(page * dataPageSize, (page + 1) * dataPageSize);

export function collectionToJson(collection: Collection<any>, given: JsonOptions): unknown {
  const { asString = true, asObject, page, written, ...rest } = given;
  const inner = asObject !== undefined && asObject >= 0 ? { asObject: asObject - 1 } : {};
  const options: JsonOptions = { ...rest, ...inner, asString: false };
  const rows: unknown[] = written ? [...written] : [];
  if (!written) {
    const all = rowsOn(collection, page);
    const write = (row: unknown): void => void rows.push(row ? (row as Document).intoJSON(options) : null);
    if (options.slices) options.slices.add(all, write);
    else all.forEach(write);
  }
  let json: unknown = rows;
  if (asObject !== undefined && asObject >= 0) {
    json = { rows };
    replaceKeys(collection, json as Row, options);
  }
  return asString ? JSON.stringify(json) : json;
}

/** Lets a dialect change the keys of an object in place. A key with a new name moves to the end. */
export function replaceKeys(object: Document | Collection<any>, json: Row, options: JsonOptions): void {
  const { replacer, findAttr } = options;
  if (typeof replacer !== 'function' || options.justReplaced) {
    delete options.justReplaced;
    return;
  }
  for (const key of Object.keys(json)) {
    const value = json[key];
    const attribute: Attribute = { name: key, value };
    replacer(object, attribute, options);
    if (attribute.name !== key) delete json[key];
    if (attribute.name && (attribute.name !== key || attribute.value !== value)) {
      put(json, attribute.name, attribute.value);
    }
    if (findAttr && findAttr === attribute.name) return;
  }
  for (let other = 0; ; other++) {
    const attribute: Attribute = { name: '', other };
    replacer(object, attribute, options);
    if (!attribute.name) return;
    put(json, attribute.name, attribute.value);
  }
}

/** Names may come from outside, and this one would change what the object is. */
function put(json: Row, name: string, value: unknown): void {
  if (name !== '__proto__') json[name] = value;
}
