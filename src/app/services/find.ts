import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import type { Document } from '../../server/documents/document.ts';
import type { DocumentClass, Template } from '../../server/documents/types.ts';

/**
 * The one document with these values, or null. When it can't be loaded, this fails, while `loadByKey` gives null then, too: that is
 * for whoever goes on in the same way.
 */
export function* find<D extends Document>(
  documentClass: DocumentClass<D>,
  app: Session,
  values: Template<D>,
): Waiting<D | null> {
  const doc = new documentClass(app, values);
  return (yield* doc.load()) ? doc : null;
}
