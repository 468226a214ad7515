import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import type { Collection } from '../../server/documents/collection.ts';
import type { Document } from '../../server/documents/document.ts';
import { refusalOf, refused, tooLongTexts } from '../rules/refusals.ts';
import { settings } from '../settings.ts';

/** What the app asks and tells in boxes. Messages are markup: texts of documents belong through `encodeMarkup`. */

/** Asks a question; true only when the second button is pressed. */
export function* question(app: Session, message: string, yes = 'Ok'): Waiting<boolean> {
  const answer: unknown = yield* app.popup({
    type: 'alert',
    title: settings.club.shortName,
    message,
    buttons: ['Annulla', yes],
  });
  return answer === 1;
}

/** Says something, and goes on when it has been read. */
export function* notice(app: Session, message: string, button = 'OK'): Waiting<void> {
  yield* app.popup({ type: 'alert', title: settings.club.shortName, message, buttons: [button] });
}
export function* warning(app: Session, message: string, button = 'OK'): Waiting<void> {
  yield* app.popup({ type: 'alert', title: 'Attenzione', message, buttons: [button] });
}

/** Names the fields that are still to be filled; true when there are none. */
export function* allFilled(
  app: Session,
  missing: readonly string[],
  heading = 'Occorre inserire i seguenti campi: ',
): Waiting<boolean> {
  if (missing.length) yield* warning(app, [heading, ...missing].join('<br>'), 'Ok');
  return !missing.length;
}

/** Says that something could not be saved, and why when that is for its user to know. */
export const saveFailed = (app: Session, doc?: Document | null): Waiting<void> =>
  warning(app, (doc && reasonOf(doc)) || refused);

/** The club's reason, or the fields whose texts are too long. */
export function reasonOf(doc: Document): string {
  if (refusalOf(doc)) return doc.rowError;
  const long = tooLongTexts(doc).map(([column, text]) => {
    const label = labelOf(doc, column);
    return label ? `${label}: ${text.toLowerCase()}` : text;
  });
  return long.length ? ['Testo troppo lungo', ...long].join('<br>') : '';
}

/** What stands over the field in which somebody writes that column. */
function labelOf({ document: doc }: Document, column: string): string | undefined {
  return [doc, ...doc.refDocuments]
    .flatMap(({ datamap }) => datamap?.schema?.columns[column]?.elements ?? [])
    .map(({ element }) => (element as { label?: string }).label)
    .find(Boolean);
}

interface Form {
  app: Session;
  pop(): void;
}

/** The forms whose changes are on their way. */
const saving = new WeakSet<Form>();

/** Saves what a form has changed. */
export function* saveForm(form: Form, changed: Pick<Document | Collection, 'save'>): Waiting<boolean> {
  saving.add(form);
  try {
    return yield* changed.save();
  } finally {
    saving.delete(form);
  }
}
/** Saves what a form has changed, and leaves it. After a failure the user knows, and nothing typed is lost. */
export function* saveAndLeave(form: Form, changed: Pick<Collection, 'save' | 'document'>): Waiting<void> {
  if (yield* saveForm(form, changed)) form.pop();
  else yield* saveFailed(form.app, changed.document);
}
/**
 * Takes back what a form has changed, and leaves it. What is being saved can't be taken back any more: other screens would go on
 * with the former values. The form leaves by itself then, or its user reads why it could not be saved.
 */
export function undoAndLeave(form: Form, changed: Document): void {
  if (saving.has(form)) return;
  changed.restoreOriginal();
  form.pop();
}

/** Saves a document, with a change when one is given. After a failure the user knows, and the change is undone. */
export function* saveOrTell<D extends Document>(
  app: Session,
  doc: D,
  change: Partial<D> = {},
  refusal?: string,
): Waiting<boolean> {
  const former: Partial<D> = {};
  for (const name of Object.keys(change) as (keyof D)[]) former[name] = doc[name];
  Object.assign(doc, change);
  let good = false;
  try {
    good = yield* doc.save();
  } finally {
    if (!good) Object.assign(doc, former); // also when nobody could be reached
  }
  if (!good) yield* refusal === undefined ? saveFailed(app, doc) : warning(app, refusal);
  return good;
}

/** Deletes a document. After a failure the user knows, and the document is back in its lists. */
export const deleteOrTell = (app: Session, doc: Document, refusal?: string): Waiting<boolean> =>
  saveOrTell(app, doc, { deleted: true }, refusal);
