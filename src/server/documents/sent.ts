import type { Waiting } from '../../shared/coroutine.ts';
import { Single } from '../database/connection/single.ts';
import { showAgain } from './changes.ts';
import type { Collection } from './collection.ts';
import { identityOf } from './copy.ts';
import type { Document } from './document.ts';
import { pairUp } from './merge.ts';
import { Taken } from './taken.ts';

/** A save on another side. */
class Errand extends Single {
  /** When it has ended without an answer: finds out what has become of it. */
  ask: (() => Waiting<void>) | undefined;
}

/** Those that are not back yet, by the documents that they have. */
const errands = new WeakMap<Document, Errand>();

/**
 * Waits for the saves on other sides that have some of it, or what it belongs to: their answers tell what is left to save. An
 * answer that was lost is asked for.
 */
export function* untilBack(doc: Document): Waiting<void> {
  for (;;) {
    const own = doc.getAllDocuments();
    for (let at = doc.parent; at; at = at.parent) own.push(at);
    const errand = own.map((one) => errands.get(one.document)).find(Boolean);
    if (!errand) return;
    yield* errand.running ? errand.ended() : errand.run(errand.ask!());
  }
}

/** How another side saves a document. */
export interface Way<T> {
  save(sent: Sent): Waiting<T>;
  /** Takes over the answer to a save that has got none, if it was done. Without this it counts as not done. */
  ask?(sent: Sent): Waiting<void>;
}

/** A document that another side saves, with its children as they were sent. */
export class Sent {
  readonly id: string | undefined;
  readonly #taken: Taken;
  /** By the name of their collection. */
  readonly #children = new Map<string, Sent[]>();

  private constructor(doc: Document, childLevel: number, errand: Errand) {
    errands.set(doc, errand);
    this.id = identityOf(doc);
    this.#taken = new Taken(doc);
    this.#taken.take();
    for (const { name } of childLevel > 0 ? doc.schema.collections : []) {
      const children = (doc.intProps.collections?.[name]?.getLoopCollection() ?? []) as Document[];
      this.#children.set(
        name,
        children.map(({ document: child }) => new Sent(child, childLevel - 1, errand)),
      );
    }
  }

  /** Has it saved there, when nothing of it is on its way any more. */
  static *during<T>(doc: Document, childLevel: number, way: Way<T>): Waiting<T> {
    const errand = new Errand();
    const sent = new Sent(doc, childLevel, errand);
    return yield* errand.run(sent.#go(errand, way));
  }
  *#go<T>(errand: Errand, way: Way<T>): Waiting<T> {
    try {
      const result = yield* way.save(this);
      this.#end();
      return result;
    } catch (error) {
      if (way.ask) errand.ask = () => this.#ask(way);
      else this.#end();
      throw error;
    }
  }
  *#ask(way: Way<unknown>): Waiting<void> {
    yield* way.ask!(this);
    this.#end();
  }
  #end(): void {
    for (const child of [...this.#children.values()].flat()) child.#end();
    errands.delete(this.#taken.doc);
    this.#taken.end();
  }

  /** All of it is stored as it was sent, and the children refer to the key that the document has got there. */
  settle(): void {
    const { doc } = this.#taken;
    for (const { name, fks, pks } of doc.schema.collections) {
      for (const child of this.#children.get(name) ?? []) {
        fks.forEach((fk, i) => (child.#taken.values[fk] = doc.getProp(pks[i]!)));
        child.settle();
      }
    }
    this.#taken.settle();
  }

  /** The other side has answered with the document as it is there now, be it saved or refused. */
  takeOver(version: Document, isSaved: boolean): void {
    if (isSaved && this.#taken.deleted) this.settle();
    else this.#merge(version, isSaved);
  }

  #merge(version: Document, isSaved: boolean): void {
    const { doc } = this.#taken;
    doc.stopEvents();
    try {
      this.#taken.takeOver(version);
      for (const { name } of doc.schema.collections) {
        const answer = version.intProps.collections?.[name]?.getLoopCollection() as Document[] | undefined;
        const sent = this.#children.get(name) ?? [];
        // Lists that have become empty are left out, be it by a rule there.
        if (answer || (isSaved && sent.length))
          this.#mergeChildren(doc.getColl(name), sent, answer ?? [], isSaved);
        // After a refusal, too, what was to be deleted is gone then.
        else for (const child of sent) if (child.#taken.deleted) child.settle();
      }
      doc.reconnectFK(0); // some may have come before the key
    } finally {
      doc.startEvents();
    }
    showAgain(doc);
    doc.markAsChanged(); // values that count as no change may still wait for the change hook
  }

  #mergeChildren(
    collection: Collection<any>,
    sent: readonly Sent[],
    versions: readonly Document[],
    isSaved: boolean,
  ): void {
    const answers = versions.map((version) => ({ id: identityOf(version), version }));
    const known = pairUp(answers, sent, ({ id }) => id);
    const paired = new Set(known);
    // New ones may have got their key there. They come back in their order.
    const others = answers.filter((answer) => !paired.has(answer)).map(({ version }) => version);
    for (const [i, child] of sent.entries()) {
      const { doc, deleted } = child.#taken;
      const place = child.id ? -1 : others.findIndex((version) => version.deleted === deleted);
      const version = known[i]?.version ?? (place < 0 ? undefined : others.splice(place, 1)[0]);
      if (version) child.#merge(version, isSaved);
      else if (deleted) child.#taken.settle();
      else collection.remove(doc);
    }
    for (const version of others) collection.add(version, { takeOwnership: true });
  }
}
