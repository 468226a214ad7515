import type { Waiting } from '../../shared/coroutine.ts';
import type { Document } from '../../server/documents/document.ts';
import type { SaveStep } from '../../server/documents/types.ts';
import { factsFor } from './facts.ts';
import { provedMember } from './login.ts';
import { nameOf, questionOf } from './phones.ts';
import { judge } from './rights.ts';

/**
 * For the first step of an insert: a browser's member gets the terms that a phone's member has had already. What the
 * cloud stores with nobody logged in is its own affair.
 */
export function* agreeOnTerms(doc: Document, step: SaveStep): Waiting<void> {
  const app = doc.app!;
  const by = doc.isRemoted() ? null : yield* provedMember(app);
  if (!by) return;
  const name = nameOf(doc.class);
  const question = questionOf(app, by, doc);
  let terms = judge(name, 'insert', question); // staff need not wait for the facts
  if (typeof terms === 'string') {
    terms = judge(name, 'insert', { ...question, facts: yield* factsFor(name, doc, by) });
  }
  if (typeof terms !== 'string') Object.assign(doc, terms.set);
  else {
    doc.setError(terms);
    step.cancel = true;
  }
}
