import type { Waiting } from '../../shared/coroutine.ts';
import { hook } from '../datamap/rows.ts';
import type { Document } from './document.ts';

type HookName = Extract<keyof Document, `${'before' | 'after' | 'on'}${string}`>;

/** Runs a hook of a document and waits for its end if it waits. */
export const raise = hook as unknown as <T = void>(
  doc: Document,
  name: HookName,
  ...args: unknown[]
) => Waiting<T | undefined>;
