/*
 * Sends a document and its children to a REST server as inserts, updates and deletes. A new
 * document can go as one tree if the endpoint supports that; otherwise the tree is walked once for
 * each phase, and runPhase recurses through the endpoint's doSavePhase. A failed request ends as
 * an error on its document and a false result, which keeps the later phases from starting.
 */
import { all, type Waiting } from '../../../shared/coroutine.ts';
import { classDT } from '../../core/locale/datatypes.ts';
import type { Document } from '../../documents/document.ts';
import { Sent, untilBack } from '../../documents/sent.ts';
import { allLevels, type SaveOptions } from '../../documents/types.ts';
import type { Action, WebApiEndpoint } from './endpoint.ts';

/** Documents to a REST server, each in a request of its own. Nothing rolls back what the server has taken already. */

export type Phase = 'inserted' | 'updated' | 'deleted';

export function* save(endpoint: WebApiEndpoint, doc: Document, given: SaveOptions): Waiting<boolean> {
  const options = { ...given, childLevel: given.childLevel ?? allLevels };
  // Waiting comes before any look at the flags, since they may change in the meantime.
  yield* untilBack(doc);
  forgetUnsaved(doc, options.childLevel);
  if (doc.inserted && !doc.deleted && endpoint.supportsHierarchyInsert)
    return yield* endpoint.saveDocument(doc, options);
  // Deletes come last, so a row that was moved to another parent is updated before its former
  // parent goes. The first failure ends the loop.
  for (const phase of ['inserted', 'updated', 'deleted'] as const) {
    if (!(yield* endpoint.doSavePhase(doc, options, phase))) return false;
  }
  return true;
}

/** New children that are gone again: the server would get them with the tree, and nothing would take them away. */
function forgetUnsaved(doc: Document, childLevel: number): void {
  for (const child of childLevel > 0 ? doc.loadChildsToSave() : []) {
    if (child.inserted && child.deleted) child.collection?.remove(child);
    else forgetUnsaved(child, childLevel - 1);
  }
}

/** One phase for a document and its children: parents give their children keys, and must not leave before them. */
export function* runPhase(
  endpoint: WebApiEndpoint,
  doc: Document,
  options: SaveOptions,
  phase: Phase,
): Waiting<boolean> {
  const { childLevel = allLevels } = options;
  const own = phaseOf(doc) === phase;
  // Level 0 keeps the children out of this request, since they get their own.
  const saveOwn = () => endpoint.saveDocument(doc, { ...options, childLevel: 0 });
  if (own && phase !== 'deleted' && !(yield* saveOwn())) return false;
  const children = childLevel > 0 ? doc.loadChildsToSave() : [];
  const inner = { ...options, childLevel: childLevel - 1 };
  // The results are judged together: one failed child prevents the parent's delete below.
  const saved = yield* all(children.map((child) => endpoint.doSavePhase(child, inner, phase)));
  if (!saved.every(Boolean)) return false;
  // A deleted parent leaves after its children, which still refer to it.
  return !own || phase !== 'deleted' || (yield* saveOwn());
}

/**
 * A document that is both inserted and deleted has no phase, as the server never got it. Deleted
 * wins over updated.
 */
function phaseOf({ inserted, deleted, updated }: Document): Phase | undefined {
  if (inserted) return deleted ? undefined : 'inserted';
  return deleted ? 'deleted' : updated ? 'updated' : undefined;
}

const methods = { inserted: 'POST', updated: 'PUT', deleted: 'DELETE' } as const;

export function* saveDocument(
  endpoint: WebApiEndpoint,
  doc: Document,
  options: SaveOptions,
): Waiting<boolean> {
  const { childLevel = allLevels } = options;
  yield* untilBack(doc);
  const phase = phaseOf(doc);
  // Nothing to send counts as success.
  if (!phase) return true;
  try {
    yield* Sent.during(doc, childLevel, {
      *save(sent) {
        yield* send(endpoint, doc, phase, options);
        // Reached only if send has not thrown, so a failed request settles nothing.
        sent.settle();
      },
    });
    return true;
  } catch (error) {
    // The error stays on the document and is not thrown on; callers see just false.
    doc.setError(error);
    return false;
  }
}

function* send(endpoint: WebApiEndpoint, doc: Document, phase: Phase, options: SaveOptions): Waiting<void> {
  const action: Action = { type: 'saveDocument', obj: doc, options };
  const isNew = phase === 'inserted';
  // A new document is addressed without its key, which the server may still have to give.
  const path = endpoint.getResourcePath(doc, !isNew);
  if (!path) throw new Error(`${doc.schema.className}: without its whole key the server can't find it`);
  const { childLevel = allLevels } = options;
  // Of an update only what has changed is sent, and a value may have been taken away.
  const form = { ...endpoint.writingOptions(action), childLevel, skipNulls: isNew };
  const content = phase === 'deleted' ? {} : { body: doc.intoJSON(form) as unknown };
  const { status, body } = yield* endpoint.doHttpRequest(
    { method: methods[phase], path, ...content },
    action,
  );
  const [key] = doc.schema.properties.filter(({ pk }) => pk);
  // Only a bare text or number is taken for a key; an object as the answer leaves the document as
  // it is.
  const isKey = (typeof body === 'string' && body !== '') || typeof body === 'number';
  if (!isNew || status !== 200 || !isKey || !key) return;
  // For a numeric key "42" passes, while the text of an error page gives NaN and throws before it
  // can become the key.
  if (classDT(key.datatype) === 'n' && !Number.isFinite(Number(body)))
    throw new Error(
      `The REST server has not answered: "${String(body).slice(0, 100)}" came in place of the key`,
    );
  doc.setProp(key.name, endpoint.convertValueFromJSON(body, key));
  // Needs the key set above, and must be done before runPhase goes on to the children, whose
  // requests refer to it.
  doc.reconnectFK(0);
}
