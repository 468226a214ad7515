import type { Waiting } from '../../shared/coroutine.ts';
import type { Document } from '../../server/documents/document.ts';
import type { SaveStep } from '../../server/documents/types.ts';
import { factsFor } from './facts.ts';
import { provedMember } from './login.ts';
import { nameOf, questionOf } from './phones.ts';
import { judge } from './rights.ts';

/**
 * Has an insert or a deletion by a browser's member keep to the terms that a phone's member has had already. Screens hide
 * what is not allowed, but two browsers know nothing of each other, and not every browser shows only what it gets.
 */
export function* agreeOnTerms(doc: Document, step: SaveStep): Waiting<void> {
  const { inserted, deleted } = doc;
  if (step.phase !== 'beforeSave' || inserted === deleted || doc.isRemoted()) return;
  const action = deleted ? 'delete' : 'insert';
  const by = yield* provedMember(doc.app!);
  const name = nameOf(doc.class);
  const question = questionOf(doc.app!, by, doc);
  let terms = judge(name, action, question); // staff need not wait for the facts
  if (typeof terms === 'string' && inserted) {
    terms = judge(name, action, { ...question, facts: yield* factsFor(name, doc, by) });
  }
  if (typeof terms !== 'string') Object.assign(doc, terms.set);
  else {
    doc.setError(terms);
    step.cancel = true;
  }
}
