import type { Waiting } from '../../shared/coroutine.ts';
import { Single } from '../database/connection/single.ts';
import { heldCollections, showAgain } from './changes.ts';
import type { Collection } from './collection.ts';
import { identityOf } from './copy.ts';
import type { Document } from './document.ts';
import { pairUp } from './merge.ts';
import { Taken } from './taken.ts';

/** The saves on other sides that run, by the documents that they have. */
const running = new WeakMap<Document, Single>();

/** Waits for the saves on other sides that have some of it, or what it belongs to: their answers tell what is left to save. */
export function* untilBack(doc: Document): Waiting<void> {
  for (;;) {
    const own = doc.getAllDocuments();
    for (let at = doc.parent; at; at = at.parent) own.push(at);
    const turn = own.map((one) => running.get(one.document)).find(Boolean);
    if (!turn) return;
    yield* turn.ended();
  }
}

/** A document that another side saves, with its children as they were sent. */
export class Sent {
  readonly id: string | undefined;
  readonly #taken: Taken;
  readonly #children = new Map<Collection<any>, Sent[]>();

  private constructor(doc: Document, childLevel: number, turn: Single) {
    running.set(doc, turn);
    this.id = identityOf(doc);
    this.#taken = new Taken(doc);
    this.#taken.take();
    for (const collection of childLevel > 0 ? heldCollections(doc) : []) {
      const children = collection.getLoopCollection() as Document[];
      this.#children.set(
        collection,
        children.map(({ document: child }) => new Sent(child, childLevel - 1, turn)),
      );
    }
  }

  /** Has it saved there, when nothing of it is on its way any more. */
  static *during<T>(doc: Document, childLevel: number, save: (sent: Sent) => Waiting<T>): Waiting<T> {
    const turn = new Single();
    const sent = new Sent(doc, childLevel, turn);
    try {
      return yield* turn.run(save(sent));
    } finally {
      sent.#end();
    }
  }
  #end(): void {
    for (const child of [...this.#children.values()].flat()) child.#end();
    running.delete(this.#taken.doc);
    this.#taken.end();
  }

  /** All of it is stored as it was sent, and the children refer to the key that the document has got there. */
  settle(): void {
    const { doc } = this.#taken;
    for (const [{ index }, children] of this.#children) {
      const { fks, pks } = doc.schema.collections[index!]!;
      for (const child of children) {
        fks.forEach((fk, i) => (child.#taken.values[fk] = doc.getProp(pks[i]!)));
        child.settle();
      }
    }
    this.#taken.settle();
  }

  /** The other side has answered with the document as it is there now, be it saved or refused. */
  takeOver(version: Document, isSaved: boolean): void {
    const { doc, deleted } = this.#taken;
    if (isSaved && deleted) return this.#taken.settle();
    doc.stopEvents();
    try {
      this.#taken.takeOver(version);
      for (const { name } of doc.schema.collections) {
        const versions = version.intProps.collections?.[name]?.getLoopCollection() ?? [];
        if (versions.length || doc.intProps.collections?.[name])
          this.#takeOverChildren(doc.getColl(name), versions as Document[]);
      }
      doc.reconnectFK(0); // some may have come before the key
    } finally {
      doc.startEvents();
    }
    showAgain(doc);
    doc.markAsChanged(); // values that count as no change may still wait for the change hook
  }

  #takeOverChildren(collection: Collection<any>, versions: readonly Document[]): void {
    const sent = this.#children.get(collection) ?? [];
    const answers = versions.map((version) => ({ id: identityOf(version), version }));
    const known = pairUp(answers, sent, ({ id }) => id);
    // New ones may have got their key there. They come back in their order.
    const others = answers.filter((answer) => !known.includes(answer)).map(({ version }) => version);
    for (const [i, child] of sent.entries()) {
      const { doc, deleted } = child.#taken;
      const place = child.id ? -1 : others.findIndex((version) => version.deleted === deleted);
      const version = known[i]?.version ?? (place < 0 ? undefined : others.splice(place, 1)[0]);
      if (version) child.takeOver(version, false);
      else if (deleted) child.#taken.settle();
      else collection.remove(doc);
    }
    for (const version of others) collection.add(version, { takeOwnership: true });
  }
}
