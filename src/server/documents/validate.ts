import { all, type Waiting } from '../../shared/coroutine.ts';
import { failureOf, log } from '../core/process/log.ts';
import { heldCollections, processChange, rowsOf } from './changes.ts';
import type { Document } from './document.ts';
import { raise } from './hooks.ts';
import { Refusal } from './refusal.ts';
import type { DocumentProperty } from './schema.ts';
import { allLevels, type Validation, type ValidationOptions } from './types.ts';

/**
 * Whether a document may be saved: its class's own rules first, then required properties, then the children. Screens and
 * listeners hear only of errors that are new or gone.
 */

interface Errors {
  document: string;
  properties: Record<string, string>;
}

export function* validate(doc: Document, given: ValidationOptions): Waiting<boolean> {
  const reason = given.reason ?? 'save';
  const childLevel = given.childLevel ?? allLevels;
  const options: Validation = { cancel: false, skip: false, ...given, reason, childLevel };
  doc.reconnectFK(childLevel);
  yield* processChange(doc);
  if (reason === 'change') return yield* check(doc, options);
  const { intProps } = doc;
  const before: Errors = { document: doc.rowError, properties: { ...doc.columnsErrors } };
  intProps.validating = true;
  if (doc.hasErrors()) doc.clearErrors();
  try {
    return yield* check(doc, options);
  } finally {
    intProps.validating = false;
    showErrors(doc, before);
  }
}

/** Puts the old errors back in silence and then sets the new ones, so that only differences are reported. */
function showErrors(doc: Document, before: Errors): void {
  const { rowError, columnsErrors } = doc;
  doc.rowError = before.document;
  doc.columnsErrors = before.properties;
  doc.setError(rowError);
  for (const { name } of doc.schema.properties) doc.setError(columnsErrors[name], name);
}

function* check(doc: Document, options: Validation): Generator<unknown, boolean, any> {
  yield* raise(doc, 'onValidate', options);
  if (options.cancel) return refuse(doc, 'by custom event');
  if (!options.skip) {
    doc.internalValidate(options);
    if (options.cancel) return refuse(doc, 'for internal controls');
    const { reason, property } = options;
    if (reason === 'change' ? property && doc.getError(property) : doc.hasErrors()) {
      return refuse(doc, 'for errors');
    }
  }
  if (options.childLevel <= 0 || options.reason === 'change') return true;
  const forChildren = { ...options, childLevel: options.childLevel - 1 };
  const collections = heldCollections(doc).filter(({ length }) => length > 0);
  if (!collections.length) return true;
  const results = yield* all(collections.map((collection) => collection.validate(forChildren)));
  return results.every(Boolean);
}

function refuse(doc: Document, why: string): false {
  const names = Object.keys(doc.columnsErrors).join(', '); // what is wrong with them may not name them
  doc.app?.dttobj.addWarning('', `Validation failed ${why}:\n${doc.getDocErrors(0)}${names}`);
  return false;
}

export function internalValidate(doc: Document, options: Validation): void {
  if (doc.deleted) return;
  const { properties, columns } = doc.schema;
  const changed = options.property === undefined ? undefined : columns[options.property];
  for (const property of options.reason === 'change' ? (changed ? [changed] : []) : properties) {
    const fault = doc.getError(property.name) || faultOf(doc, property, options.reason);
    if (!fault) continue;
    options.cancel = true;
    doc.setError(fault, property.name);
  }
}

function faultOf(doc: Document, property: DocumentProperty, reason: Validation['reason']): string {
  const { name, longest } = property;
  const { missingText, tooLongText } = doc.schema;
  if (isMissing(doc, property)) return (reason === 'change' && missingText) || `${name} cannot be null`;
  if (longest === undefined || newText(doc, name).length <= longest) return '';
  if (reason === 'sync' && doc.app?.runsLocally()) return ''; // the cloud has it so
  return tooLongText?.(longest) ?? `${name} has more than ${longest} characters`;
}

/** A stored text stays, however long it is, as long as nobody changes it: it counts as empty. */
export function newText(doc: Document, name: string): string {
  const value = doc.getProp(name) as unknown;
  if (!value || (!doc.inserted && value === doc.getOriginalValue(name))) return '';
  return typeof value === 'string' ? value : JSON.stringify(value); // a database writes lists as texts, too
}

function isMissing(doc: Document, { name, nullable, datatype, dmCode }: DocumentProperty): boolean {
  const value = doc.getProp(name) as unknown;
  return (
    (value === null || value === undefined) &&
    !nullable &&
    datatype !== 'ai' &&
    !comesFromCounter(doc, dmCode)
  );
}

/** A foreign key may be empty as long as it will take the key that the database gives to a document above. */
function comesFromCounter(doc: Document, dmCode: string): boolean {
  let key = dmCode;
  for (let at = doc; at.parent; at = at.parent) {
    const { parent, collection } = at;
    const definition =
      collection && collection.parent === parent
        ? parent.schema.collections[collection.index ?? -1]
        : undefined;
    const place = definition?.fks.indexOf(key) ?? -1;
    if (place < 0) return false;
    key = definition!.pks[place]!;
    if (parent.schema.columns[key]?.datatype === 'ai') return true;
  }
  return false;
}

export function setError(row: Document, error: unknown, given: string | undefined): void {
  const { document: doc } = row;
  const text = textOf(doc, error);
  const isKnown = !given || Boolean(row.getSchema().columns[given]);
  if (!isKnown && !text) return;
  const property = isKnown ? given : undefined; // no field would show it, and no validation take it away
  if (!property) doc.intProps.refused = error instanceof Refusal;
  if (doc.getError(property) === text) return;
  if (!property) doc.rowError = text;
  else if (text) doc.columnsErrors[property] = text;
  else delete doc.columnsErrors[property];
  if (doc.intProps.validating) return;
  const column = property ? { column: property } : {};
  for (const shown of rowsOf(doc)) {
    shown.updateElement();
    if (text) shown.datamap?.onError(text, { source: 'validation', row: shown, ...column });
  }
}

function textOf({ app, schema }: Document, error: unknown): string {
  if (typeof error !== 'object' || error === null || !('message' in error)) return String(error ?? '');
  const text = String(error.message);
  if (!schema.failedText || error instanceof Refusal) return text;
  log('WARN', `${schema.className} was not saved: ${text}`, 'Document.save', {
    sid: app?.id,
    stack: failureOf(error).stack,
  });
  return schema.failedText;
}
