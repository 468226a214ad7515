import type { Waiting } from '../../../shared/coroutine.ts';
import { isRecord } from '../../../shared/record.ts';
import type { SyncMessage } from '../../../shared/wire/sync-message.ts';
import { compareValues } from '../../core/locale/compare.ts';
import { classDT } from '../../core/locale/datatypes.ts';
import type { Session } from '../../core/session/session.ts';
import type { Row } from '../../database/model/query.ts';
import { Document } from '../../documents/document.ts';
import { raise } from '../../documents/hooks.ts';
import type { DocumentProperty } from '../../documents/schema.ts';
import { ServiceTypes, type DocumentClass } from '../../documents/types.ts';
import { phoneGate } from '../phone-gate.ts';

/** The change that a save has made to a document, as it travels between phones and the cloud. */

export interface Variation {
  /** The document's identity. */
  dna: string;
  /** Inserted, updated or deleted. */
  stt: 'I' | 'U' | 'D';
  /** New values by property; with optimistic locking also those before, as "<name>_old". */
  cnt?: Row;
}

export function readVariation(body: unknown): Variation {
  const { dna, stt, cnt } = isRecord(body) ? body : {};
  const isKnown = stt === 'D' || ((stt === 'I' || stt === 'U') && isRecord(cnt));
  if (typeof dna !== 'string' || !isKnown) throw new Error('Not a change of a document');
  return { dna, stt, ...(isRecord(cnt) ? { cnt } : {}) };
}

export const isSynchronized = ({ schema }: Document | DocumentClass): boolean =>
  schema.services.includes(ServiceTypes.synchronization);

// ---- Values as they travel ----

const travelsAsText = ({ datatype }: DocumentProperty): boolean =>
  ['dt', 'bl'].includes(classDT(datatype) ?? '');

const writtenValue = (property: DocumentProperty, value: unknown, app: Session | undefined): unknown =>
  value && travelsAsText(property) ? property.valueToString(value, undefined, app) : (value ?? null);

export const readValue = (property: DocumentProperty, value: unknown, app: Session | undefined): unknown =>
  value && travelsAsText(property) ? property.stringToValue(value, undefined, app) : value;

/**
 * What has changed of a document; of a new one, everything.
 * @param before the values that count as known, instead of those that the document had
 */
export function contentOf(doc: Document, before?: Row, properties = doc.schema.properties): Row {
  const { schema, app, inserted } = doc;
  const isWhole = inserted && !before;
  const content: Row = {};
  for (const property of properties) {
    if (!property.synchronize) continue;
    const { name } = property;
    const [present, original] = [doc.getProp(name) as unknown, doc.getOriginalValue(name) as unknown];
    if (!inserted && !before && present === original) continue; // a picture takes long to write
    const value = writtenValue(property, present, app);
    const old = isWhole ? null : before ? before[name] : writtenValue(property, original, app);
    if (!isWhole && compareValues(value, old)) continue;
    content[name] = value;
    if (schema.optimisticLocking && property.isComparable()) content[`${name}_old`] = old;
  }
  return content;
}

/** Those of the values that the document no longer has, as they are now. */
export const replacedOf = (doc: Document, values: Row = {}): Row =>
  contentOf(
    doc,
    values,
    doc.schema.properties.filter(({ name }) => Object.hasOwn(values, name)),
  );

/** All values that travel, changed or not. */
export const valuesOf = (doc: Document): Row => contentOf(doc, {});

export function* topicsOf(doc: Document, topics: unknown): Waiting<unknown> {
  const params = { topics };
  yield* raise(doc, 'onGetTopics', params);
  return params.topics;
}

/** Leaves out of a change what the phone's member may not see. */
export function* hideInChange(app: Session, message: SyncMessage): Waiting<void> {
  const replacer = yield* phoneGate.hiding(app);
  const { dna, cnt } = message.body as Variation;
  if (!replacer || !cnt) return;
  const doc = yield* Document.loadByDNA(app, dna, { skipLoad: true });
  for (const [name, value] of Object.entries(cnt)) {
    const attribute = { name: name.replace(/_old$/, ''), value };
    replacer(doc, attribute, {});
    if (attribute.value !== value) delete cnt[name];
  }
}
