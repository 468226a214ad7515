import { expect } from 'vitest';
import type { Session } from '../../src/server/core/session/session.ts';
import { Collection } from '../../src/server/documents/collection.ts';
import type { Document } from '../../src/server/documents/document.ts';
import { byChance } from '../setup/chance.ts';
import { outcome } from '../setup/waiting.ts';
import { Autore, Copia, databaseOf, Lettore, Libro } from './library.ts';

/** A document and its children as records, in an order that does not depend on when they came. */
function recordOf(doc: Autore | Libro | Copia): Record<string, unknown> {
  if (doc instanceof Copia) return { ID: doc.ID, Scaffale: doc.Scaffale ?? null };
  const children: Collection<Libro> | Collection<Copia> = doc instanceof Autore ? doc.Libri : doc.Copie;
  const own =
    doc instanceof Autore
      ? { Nome: doc.Nome, Vivo: doc.Vivo }
      : { Titolo: doc.Titolo, Prezzo: doc.Prezzo ?? null };
  return { ID: doc.ID, ...own, children: recordsOf(children) };
}
const recordsOf = (collection: Collection<any> | readonly Document[]): unknown[] =>
  (collection instanceof Collection ? collection.getLoopCollection() : [...collection])
    .toSorted((one, other) => one.getProp('ID') - other.getProp('ID'))
    .map((doc) => recordOf(doc as Autore));

/** Whatever happens to documents that stay open, after each save the database holds just what they say. `use` gives the session that has them. */
export function describeSaves(open: () => Session, use = open): void {
  byChance('documents and their collections equal what the database holds', 10, async (chance) => {
    const { below } = chance;
    const app = use();
    for (const table of ['Lettori', 'Autori']) {
      await outcome(databaseOf(open()).runSQL(`delete from ${table}`, false)); // with all that belongs to them
    }
    const authors: Autore[] = [];
    const list = new Collection<Libro>(app, Libro);
    const reader = new Lettore(app, { Nome: 'Lea' });
    reader.inserted = true;
    const any = <D extends Document>(docs: readonly (D | undefined)[]): D | undefined =>
      docs.length ? chance.pick(docs) : undefined;
    const author = (): Autore | undefined => any(authors.filter(({ deleted }) => !deleted));
    const book = (): Libro | undefined => any(author()?.Libri.getLoopCollection() ?? []);
    const name = (): string => `n${below(1000)}`;
    const saveOne = async (doc: Document): Promise<void> => {
      if (!(await outcome(doc.save()))) {
        chance.steps.push(`(refused: ${doc.getDocErrors().replaceAll('\n', ' ')})`);
        doc.restoreOriginal();
      }
      if (doc.deleted && doc instanceof Autore) authors.splice(authors.indexOf(doc), 1);
    };
    const saveAll = async (): Promise<void> => {
      for (const doc of [...authors]) await saveOne(doc);
    };
    const newAuthor = (): void => {
      const doc = new Autore(app, { Nome: name() });
      doc.inserted = true;
      doc.Libri.insert({ Titolo: name() });
      authors.push(doc);
    };
    const steps = {
      author: newAuthor,
      book: () => author()?.Libri.insert({ Titolo: name() }),
      copy: () => book()?.Copie.insert({ Scaffale: name() }),
      'rename author': () => Object.assign(author() ?? {}, { Nome: name() }),
      'rename book': () =>
        Object.assign(book() ?? {}, { Titolo: name(), Prezzo: chance.pick([null, 1.5, 12.345]) }),
      move: () => {
        const [one, target] = [book(), author()];
        if (one) target!.Libri.add(one);
      },
      'delete book': () => book()?.setDeleted(true),
      'delete author': () => author()?.setDeleted(true),
      undo: () => any(authors)?.restoreOriginal(),
      'undo book': () => book()?.restoreOriginal(),
      'show in list': () => void (list.collection = author()?.Libri),
      'sort list': () => void (list.orderBy = chance.pick(['Titolo', 'Titolo desc', null])),
      'add in list': () => list.innerCollection && list.insert({ Titolo: name() }),
      'reload list': async () => {
        await saveAll(); // a document that was moved would come a second time
        if (list.innerCollection) await outcome(list.reload());
      },
      'save list': () => outcome(list.save()),
      'save book': async () => {
        const doc = book();
        if (doc) await saveOne(doc);
      },
      'save author': async () => {
        const doc = author();
        if (doc) await saveOne(doc);
      },
      prefer: () => void (reader.IDPreferito = (book()?.ID ?? null) as number),
      'save reader': () => saveOne(reader),
      reload: async () => {
        await saveAll();
        const doc = author();
        if (doc?.loaded) await outcome(doc.reload({ childLevel: 2 }));
      },
    };
    for (let i = 0; i < 12; i++) {
      while (authors.length < 3) newAuthor();
      for (let n = below(8); n >= 0; n--) await chance.step(steps);
      await saveAll();
      expect(authors.filter((doc) => doc.isModified())).toEqual([]);
      for (const { Libri } of authors) {
        for (const doc of Libri.getLoopCollection()) await outcome(doc.load({ childLevel: 1 })); // a list loads no copies
      }
      const stored = await outcome(Autore.loadCollection(open(), null, { childLevel: 2 }));
      expect(recordsOf(authors)).toEqual(recordsOf(stored));
      if (list.innerCollection) {
        expect(new Set(list.rows.map((row) => row?.document))).toEqual(new Set(list.innerCollection.rows));
      }
    }
  });
}
