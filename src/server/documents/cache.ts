import { Single } from '../database/connection/single.ts';
import type { Document } from './document.ts';
import type { DocumentClass } from './types.ts';

/**
 * The loaded documents that a class keeps for the next who asks, in whatever session. Other processes save documents
 * too, and nobody tells this one: so what is kept gets neither old nor many.
 */

const lifetime = 60_000;
const capacity = 1000;

interface Entry {
  readonly copy: Document;
  readonly until: number;
}

export class DocumentCache {
  readonly #entries = new Map<string, Entry>();
  /** The loads that others wait for. */
  readonly #loads = new Map<string, Single>();
  /** Counts what was forgotten: a load that began before may bring what no longer holds. */
  changes = 0;

  get(id: string): Document | undefined {
    const entry = this.#entries.get(id);
    if (entry && entry.until < performance.now()) this.#entries.delete(id);
    else return entry?.copy;
    return undefined;
  }
  /** The first kept document that fits, in the order in which they came. */
  find(fits: (copy: Document) => boolean): Document | undefined {
    for (const id of [...this.#entries.keys()]) {
      const copy = this.get(id);
      if (copy && fits(copy)) return copy;
    }
    return undefined;
  }
  set(id: string, copy: Document): void {
    this.#entries.delete(id);
    if (this.#entries.size >= capacity) this.#entries.delete(this.#entries.keys().next().value!);
    this.#entries.set(id, { copy, until: performance.now() + lifetime });
  }
  clear(id?: string): void {
    this.changes++;
    if (id === undefined) this.#entries.clear();
    else this.#entries.delete(id);
  }

  /** The load of that key that runs now. */
  running(key: string): Single | undefined {
    return this.#loads.get(key);
  }
  *hold<T>(key: string, load: Iterable<unknown, T, any>): Generator<unknown, T, any> {
    const attempt = new Single();
    this.#loads.set(key, attempt);
    try {
      return yield* attempt.run(load);
    } finally {
      this.#loads.delete(key);
    }
  }
}

const caches = [
  new WeakMap<DocumentClass, DocumentCache>(),
  new WeakMap<DocumentClass, DocumentCache>(),
] as const;

/** What a phone's session gets from elsewhere is kept apart from what the database gives. */
export function cacheOf(documentClass: DocumentClass, elsewhere: boolean): DocumentCache {
  const side = caches[elsewhere ? 1 : 0];
  let cache = side.get(documentClass);
  if (!cache) side.set(documentClass, (cache = new DocumentCache()));
  return cache;
}
