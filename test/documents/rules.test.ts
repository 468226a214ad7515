/*
 * Checks that saving stays consistent when the save hook itself changes and saves documents. Each
 * run installs a hook in the shared rules object, then repeatedly changes an author's books and
 * saves. Afterwards the author in memory is compared with the one stored, and each listed book
 * must have passed through the hook.
 */
import { beforeAll, expect } from 'vitest';
import { SQLite } from '../../src/server/database/drivers/sqlite/sqlite.ts';
import '../../src/server/database/drivers/sqlite/schema.ts';
import '../../src/server/documents/register.ts';
import type { Waiting } from '../../src/shared/coroutine.ts';
import { byChance } from '../setup/chance.ts';
import { useSQLite } from '../setup/sqlite.ts';
import { outcome } from '../setup/waiting.ts';
import { Autore, databaseOf, librarySession, Libro, rules } from './library.ts';

useSQLite();
beforeAll(() => outcome(databaseOf(librarySession(SQLite)).updateSchema()));

/**
 * Deleted books count as nothing: prices 10, 20 (deleted) and 5 give '15'. No books give '0', the
 * name a new author starts with.
 */
const pricesOf = ({ Libri }: Autore): string =>
  String(Libri.getLoopCollection().reduce((sum, { Prezzo, deleted }) => sum + (deleted ? 0 : Prezzo!), 0));

/** Before each save a book is dated, and its author sums up the prices. After each a new book is greeted, and its author saved. */
byChance('rules greet each new book, and sums hold, whatever rules save meanwhile', 60, async (chance) => {
  const { below, pick, steps } = chance;
  // The hook of the previous run would otherwise still act on the first save.
  rules.onSave = undefined;
  const author = new Autore(librarySession(SQLite), { Nome: '0' });
  author.inserted = true;
  if (below(2)) await outcome(author.save());
  const hasDates = Boolean(below(2));
  let [time, changes] = [0, 0];
  const greeted = new Set<Libro>();
  const add = (): Libro => author.Libri.insert({ Titolo: 'new', Prezzo: below(50) }) as Libro;
  /** Gives the book with which something has happened. */
  const change = (): Libro => {
    const known = author.Libri.getLoopCollection().filter(({ deleted }) => !deleted);
    const what = known.length ? pick([{ Prezzo: below(50) }, { deleted: true }, undefined]) : undefined;
    return what ? Object.assign(pick(known), what) : add();
  };
  const save = function* (doc: Autore | Libro): Waiting<void> {
    steps.push(`save ${doc === author ? 'author' : 'book'} {`);
    if (!(yield* doc.save())) throw new Error(doc.getDocErrors());
    steps.push('}');
  };
  rules.onSave = function* (doc, { phase }): Waiting<void> {
    // Counts hook calls of all phases over the whole run, so endless nesting ends in an error.
    if (++time > 3000) throw new Error('The rules save for ever');
    if (phase === 'beforeSave') {
      if (doc instanceof Autore) doc.Nome = pricesOf(doc);
      else if (hasDates) doc.Titolo = `${time}`;
    }
    if (phase !== 'afterSave' || !doc.inserted || doc.deleted) return;
    if (doc instanceof Libro) greeted.add(doc);
    for (; changes && below(2); changes--) {
      const book = change();
      if (below(2)) yield* save(book);
    }
    // The document may be the author itself, whose save is then entered again from within its own
    // hook.
    yield* save(author);
  };

  for (let i = 0; i < 4; i++) {
    changes = below(4);
    const book = add();
    if (below(2)) change();
    // IDAutore is required and refers to the author's row, so a book goes first only when the
    // author is loaded.
    if (author.loaded && below(2)) await outcome(save(book));
    await outcome(save(author));
    const stored = (await outcome(Autore.loadByKey(librarySession(SQLite), author.ID, { childLevel: 1 })))!;
    expect([author.isModified(), author.Nome, stored.Nome]).toEqual([
      false,
      pricesOf(stored),
      pricesOf(stored),
    ]);
    // A book deleted before its first save is never greeted, so it must have left the list by now.
    expect(author.Libri.getLoopCollection().filter((one) => !greeted.has(one))).toEqual([]);
  }
});
