import { breathe } from '../../shared/coroutine.ts';
import { htmlDecode } from '../core/text/html.ts';
import type { Row } from '../database/model/query.ts';
import type { Document } from '../documents/document.ts';
import type { DocumentProperty } from '../documents/schema.ts';
import { travels } from './change-table.ts';
import type { DocumentMap } from './find.ts';
import { faultOf, recordsIn, serverFault, textIn } from './reply.ts';
import type { SyncVessany } from './service.ts';
import * as trace from './trace.ts';
import { nullMarker, stringToValue } from './values.ts';

/** Puts what the server has sent into the own database. What the server says holds, whatever was here. */

/** As many are done before others get their turn. */
const batch = 100;

/** True when the server reported no errors of its own. What could not be saved here is in `errList` afterwards. */
export function* processAndSave(
  service: SyncVessany,
  reply: Row,
  localDomain: string,
): Generator<unknown, boolean, any> {
  for (const { cls } of recordsIn(reply['rs'])) if (textIn(cls)) service.resyncClass(textIn(cls)!);
  const docMap: DocumentMap = new Map();
  const docList: Document[] = [];
  let good = true;
  for (const [i, variation] of recordsIn(reply['do']).entries()) {
    if (i && i % batch === 0) yield* breathe();
    if (!(yield* service.processVariation(variation, localDomain, docMap, docList))) good = false;
    service.updateProgressBar();
  }
  yield* saveAll(service, docList);
  service.updateProgressBar(true);
  if (!good) service.updatePanels();
  return good;
}

// ---- Saving ----

/** A document may need another one that comes later, so those that failed are tried again as long as any can be saved. */
function* saveAll(service: SyncVessany, docs: readonly Document[]): Generator<unknown, void, any> {
  const { app } = service;
  for (let left = docs; ;) {
    service.errList = [];
    for (const [i, doc] of left.entries()) {
      if (i && i % batch === 0) yield* breathe();
      if (yield* saveOne(service, doc)) {
        service.actualDocument++;
        service.updateProgressBar();
      } else service.errList.push(doc);
    }
    const { length } = service.errList;
    if (!length) return;
    const what = `${length} documents cannot be saved.`;
    if (length === left.length) {
      trace.exception(app, 'processAndSave', { Message: what });
      return;
    }
    trace.info(app, 'processAndSave', { Message: `${what} Trying again...` });
    left = service.errList;
  }
}

function* saveOne({ dataStore }: SyncVessany, doc: Document): Generator<unknown, boolean, any> {
  const isTrusted = doc.schema.fastResync && doc.inserted;
  if (!isTrusted && !(yield* doc.validate({ reason: 'sync' }))) return false;
  return yield* doc.save({ revalidate: false, remote: false, dataStore });
}

// ---- One change ----

/** False when the server reports errors of its own with it. */
export function* processVariation(
  service: SyncVessany,
  variation: Row,
  localDomain: string,
  docMap: DocumentMap,
  docList: Document[],
): Generator<unknown, boolean, any> {
  const { app } = service;
  const dna = textIn(variation['ss_dna']) ?? '';
  const status = variation['ss_stt'];
  const fault = faultOf(variation);
  const isKept = fault !== serverFault.notSent;
  if (isKept) service.processedDocs++;
  const doc = yield* isKept
    ? service.getFromCompleteDNA(dna, docMap, docList)
    : service.getFromCompleteDNA(dna, new Map(), []);
  if (!doc) {
    trace.exception(app, 'processVariation', { Message: `Cannot get document from DNA ${dna}` });
    return true;
  }
  const copy = fault === serverFault.notSaved ? errorCopy(doc, status) : undefined;
  const faulty = copy ?? doc;
  if (copy || !isKept) (service.serverErrList ??= []).push(faulty);
  if (!service.verifyDocDomain(doc, localDomain)) return true;
  const isDeletion = status === 'D';
  doc.deleted = isDeletion; // a child may be deleted and made anew
  if (!isDeletion) applyValues(service, doc, copy, variation);
  return !reportErrors(service, faulty, variation);
}

/** Holds what the server could not save, with its errors. */
function errorCopy(doc: Document, status: unknown): Document {
  const copy = new doc.class(doc.app);
  for (const { name, pk } of doc.schema.properties) if (pk) copy.setProp(name, doc.getProp(name));
  if (status === 'I') copy.inserted = true;
  else if (status === 'D') copy.deleted = true;
  else copy.updated = true;
  return copy;
}

const isResync = (variation: Row): boolean => variation['ss_id'] === 0;

/** In a resync texts are written as markup. */
const contentIn = (variation: Row, value: unknown): unknown =>
  isResync(variation) && typeof value === 'string' ? htmlDecode(value, true) : value;

/** Every other member belongs to the change itself, or says what was there before. */
const isValue = (member: string): boolean => !/^ss_|_old$|_err$/.test(member);

function applyValues(service: SyncVessany, doc: Document, copy: Document | undefined, variation: Row): void {
  const { schema, loaded } = doc;
  const byPlace = isResync(variation) && schema.fastResync === true;
  if (isResync(variation) && loaded) {
    // What a whole document doesn't hold is empty. Its key is in its identity.
    for (const property of schema.properties)
      if (!property.pk && travels(doc, property)) doc.changePropDirect(property.name, null, true);
  }
  for (const [member, given] of Object.entries(variation)) {
    const property = isValue(member) ? propertyOf(doc, member, byPlace) : undefined;
    if (!property || !travels(doc, property)) continue;
    const { name, datatype } = property;
    const value = given === nullMarker ? null : stringToValue(contentIn(variation, given), datatype);
    copy?.setProp(name, value);
    service.totalChanges++;
    if (byPlace && !loaded) doc.setProp(name, value);
    else doc.changePropDirect(name, value, true);
  }
}

function propertyOf(doc: Document, member: string, byPlace: boolean): DocumentProperty | undefined {
  const { properties, columns } = doc.schema;
  if (!byPlace) return columns[doc.findPropByName(member)];
  const [, place] = /^P([1-9]\d*)$/.exec(member) ?? [];
  return place ? properties[Number(place) - 1] : undefined;
}

/** Puts the server's errors on the document; true when there are any. */
function reportErrors({ app }: SyncVessany, doc: Document, variation: Row): boolean {
  const report = (what: string): unknown =>
    trace.exception(app, 'processVariation', {
      'Error Message': `${doc.getDNA()}: server error while saving document: ${what}`,
    });
  let found = false;
  for (const [member, given] of Object.entries(variation)) {
    if (!member.endsWith('_err') || member.startsWith('ss_')) continue;
    const property = member.slice(0, -'_err'.length);
    const text = htmlDecode(contentIn(variation, given), true);
    doc.setError(text, doc.findPropByName(property) || undefined);
    report(`property ${property}: ${text}`);
    found = true;
  }
  for (let i = 1, text; (text = textIn(variation[`do_err${i}`])); i++) {
    doc.setError(text);
    report(text);
    found = true;
  }
  return found;
}

/** An empty domain is everybody's. */
export function verifyDocDomain(service: SyncVessany, doc: Document, clientDomain: string): boolean {
  if (!clientDomain) return true;
  let at: Document | null | undefined = doc;
  while (at && !service.getDomain(at)) at = at.parent;
  const domain = at && service.getDomain(at);
  if (!domain || domain.startsWith(clientDomain)) return true;
  trace.exception(service.app, 'verifyDocDomain', {
    'Error message':
      `${doc.getDNA()}: client domain ${clientDomain} cannot be match with document domain ${domain}. ` +
      "The document won't be processed",
  });
  return false;
}
