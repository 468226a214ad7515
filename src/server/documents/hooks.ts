import type { Waiting } from '../../shared/coroutine.ts';
import { raise as raiseAny } from '../../shared/waiting-methods.ts';
import type { Document } from './document.ts';

type HookName = Extract<keyof Document, `${'before' | 'after' | 'on'}${string}`>;

/** Runs a hook of a document and waits for its end if it waits. */
export const raise: <T = void>(doc: Document, name: HookName, ...args: unknown[]) => Waiting<T | undefined> =
  raiseAny;

/** With `already`, further children of a loaded document have come. It is loaded even if its hook fails. */
export function* tellLoaded(doc: Document, already: boolean): Waiting<void> {
  try {
    yield* raise(doc, 'afterLoad', already);
  } finally {
    doc.markAsChanged();
  }
}
