import { expect, onTestFinished } from 'vitest';
import type { Session } from '../../src/server/core/session/session.ts';
import { Collection } from '../../src/server/documents/collection.ts';
import type { Document } from '../../src/server/documents/document.ts';
import type { SaveStep } from '../../src/server/documents/types.ts';
import type { Waiting } from '../../src/shared/coroutine.ts';
import { whenAsked } from '../database/when-asked.ts';
import { byChance } from '../setup/chance.ts';
import { outcome } from '../setup/waiting.ts';
import { Autore, databaseOf, type Incontro, Lettore, Libro, Poeta, type Premio, rules } from './library.ts';

/** A document and its children as records, in an order that does not depend on when they came. */
function recordOf(doc: Document): Record<string, unknown> {
  const stored = doc.schema.properties.filter((property) => property.isMaster());
  return Object.fromEntries([
    ...stored.map(({ name }) => [name, doc.getProp(name) ?? null]),
    ...doc.schema.collections
      .filter(({ name }) => name !== 'InSala') // they are among the others
      .map(({ name }) => [name, recordsOf(doc.getColl(name))]),
  ]) as Record<string, unknown>;
}
const recordsOf = (collection: Collection<any> | readonly Document[]): unknown[] =>
  (collection instanceof Collection ? collection.getLoopCollection() : [...collection])
    .toSorted((one, other) => one.getProp('ID') - other.getProp('ID'))
    .map((doc) => recordOf(doc));

export interface Line {
  /** Of the messages from now on, this one is lost, with the line. */
  loseAt(message: number): void;
  /** It stands again. False when it was not lost. */
  back(): Promise<boolean>;
  /** Does something while that message is on its way. Gives what ends that. */
  when(message: number, work: () => void): () => void;
}

type Condition = [column: string, criterion: unknown, fits: (book: Libro) => boolean];
const conditions: Condition[] = [
  ['Titolo', 'n1*', ({ Titolo }) => Titolo.startsWith('n1')],
  ['Titolo', '#n1*', ({ Titolo }) => !Titolo.startsWith('n1')],
  ['Prezzo', '!', ({ Prezzo }) => (Prezzo ?? null) === null],
  ['Prezzo', '.', ({ Prezzo }) => (Prezzo ?? null) !== null],
  ['Prezzo', '1:2', ({ Prezzo }) => Prezzo === 1.5],
  ['Prezzo', [1.5, 12.35], ({ Prezzo }) => (Prezzo ?? null) !== null],
  ['Autore', 'n1*', ({ parent }) => (parent as Autore).Nome.startsWith('n1')],
];

/**
 * A book that a reader prefers stays, one that was moved is gone with its former author and takes no new copies, and a new one
 * needs its author.
 */
const refusals = /FK_Preferito|somebody else has changed or deleted|FK_Libro|IDAutore/i;

/** A rule that saves again what is new. The document's name says how, so a seed always plays the same. */
function* saveAgain(doc: Autore | Libro, { phase }: SaveStep): Waiting<void> {
  if (phase !== 'afterSave' || !doc.inserted || doc.deleted || doc.app!.runsLocally()) return;
  const isAuthor = doc instanceof Autore;
  const author = isAuthor ? doc : (doc.parent as Autore | null);
  const number = Number((isAuthor ? doc.Nome : doc.Titolo).slice(1));
  const other = `n${number + 4}`;
  const way = number % 8;
  if (way > 4) return;
  if (way === 1) doc.setValue(isAuthor ? 'Nome' : 'Titolo', other);
  else if (way === 2 && author) author.Nome = other;
  else if (way === 3 && isAuthor) doc.Libri.insert({ Titolo: other });
  else if (way === 3) doc.deleted = true;
  const again = way === 4 ? doc : (author ?? doc);
  if (!(yield* again.save())) throw new Error(again.getDocErrors());
}

/** Whatever happens to documents that stay open, after each save the database holds just what they say. `use` gives the session that has them, and `line` what may fail on their way there. */
export function describeSaves(open: () => Session, use = open, line?: Line): void {
  byChance('documents and their collections equal what the database holds', line ? 4 : 10, async (chance) => {
    const { below } = chance;
    const app = use();
    rules.onSave = below(2) ? saveAgain : undefined;
    onTestFinished(() => void (rules.onSave = undefined));
    for (const table of ['Lettori', 'Autori']) {
      await outcome(databaseOf(open()).runSQL(`delete from ${table}`, false)); // with all that belongs to them
    }
    const authors: Autore[] = [];
    const list = new Collection<Libro>(app, Libro);
    const reader = new Lettore(app, { Nome: 'Lea' });
    reader.inserted = true;
    const any = <D extends Document>(docs: readonly (D | undefined)[]): D | undefined =>
      docs.length ? chance.pick(docs) : undefined;
    /** Its save has got no answer; the others may be saved already. */
    let unanswered: Document | undefined;
    /** The answer to a save has come late: it may tell of a document that was saved before. */
    let isLate = false;
    /** Several saves run, and each would have to be tried again. */
    let isBusy = false;
    const present = (): Autore[] =>
      authors.filter((doc) => !doc.deleted && (!unanswered || doc === unanswered));
    const author = (): Autore | undefined => any(present());
    const book = (): Libro | undefined => any(author()?.Libri.getLoopCollection() ?? []);
    const poet = (): Poeta | undefined => any(present().filter((doc) => doc instanceof Poeta));
    const reading = (): Incontro | undefined => any(poet()?.Letture.getLoopCollection() ?? []);
    const prize = (): Premio | undefined => any(poet()?.Premi.getLoopCollection() ?? []);
    const name = (): string => `n${below(1000)}`;
    /** Loads or saves. When the line is lost on the way, somebody goes on with the document, and then tries again. */
    const attempt = async <T>(work: () => Waiting<T>, doc?: Document): Promise<T | false> => {
      if (!line || isBusy || below(8)) return await outcome(work());
      const message = below(3);
      chance.steps.push(`(line lost at ${message})`);
      line.loseAt(message);
      const good = await outcome(work()).catch(() => false as const);
      if (!(await line.back()) || good) return good;
      unanswered = doc;
      for (let n = doc ? below(4) : 0; n > 0; n--) await chance.step(changes);
      unanswered = undefined;
      isLate = true;
      return await outcome(work());
    };
    const saveOne = async (doc: Document): Promise<void> => {
      if (!(await attempt(() => doc.save(), doc))) {
        const why = doc.getDocErrors();
        chance.steps.push(`(refused: ${why.replaceAll('\n', ' ')})`);
        expect(why).toMatch(refusals);
        doc.restoreOriginal();
      }
      if (doc.deleted && !doc.loaded && authors.includes(doc as Autore))
        authors.splice(authors.indexOf(doc as Autore), 1);
    };
    /** People go on with the documents while one is saved. */
    const saveMeanwhile = async (doc: Document): Promise<void> => {
      const time = below(line ? 3 : 15);
      const work: Promise<void>[] = [];
      isBusy = true;
      const goOn = (): void => {
        chance.steps.push('(meanwhile:');
        for (let n = below(4); n >= 0; n--)
          work.push(chance.step({ ...changes, ...(below(3) ? {} : saves) }));
        chance.steps.push(')');
      };
      const end = line ? line.when(time, goOn) : whenAsked(databaseOf(app), time, goOn);
      await saveOne(doc);
      end();
      await Promise.all(work);
      isBusy = false;
    };
    const saveAll = async (): Promise<void> => {
      do {
        isLate = false;
        for (const doc of [...authors]) {
          await saveOne(doc);
          expect(authors.includes(doc) && doc.isModified()).toBe(false);
        }
      } while (isLate);
    };
    const newAuthor = (): void => {
      const doc = below(3)
        ? new Autore(app, { Nome: name() })
        : new Poeta(app, { Nome: name(), Scuola: name() });
      doc.inserted = true;
      doc.Libri.insert({ Titolo: name() });
      authors.push(doc);
    };
    /** What somebody does to one author. */
    const changes = {
      book: () => author()?.Libri.insert({ Titolo: name() }),
      copy: () => book()?.Copie.insert({ Scaffale: name() }),
      reading: () => poet()?.Letture.insert({ Tipo: 'L', Luogo: name() }),
      prize: () => poet()?.Premi.insert({ Tipo: 'P', Luogo: name(), Somma: below(9) }),
      'move reading': () => {
        const [one, target] = [reading(), poet()];
        if (one) target!.Letture.add(one);
      },
      'change prize': () => Object.assign(prize() ?? {}, { [chance.pick(['Luogo', 'Somma'])]: below(9) }),
      'delete prize': () => prize()?.setDeleted(true),
      'change school': () => Object.assign(poet() ?? {}, { Scuola: name() }),
      'rename author': () => Object.assign(author() ?? {}, { Nome: name() }),
      'rename book': () =>
        Object.assign(book() ?? {}, { Titolo: name(), Prezzo: chance.pick([null, 1.5, 12.345]) }),
      move: () => {
        const [one, target] = [book(), author()];
        if (one) target!.Libri.add(one);
      },
      'delete book': () => book()?.setDeleted(true),
      'delete author': () => author()?.setDeleted(true),
      'undo book': () => book()?.restoreOriginal(),
      'show in list': () => void (list.collection = author()?.Libri),
      'sort list': () => void (list.orderBy = chance.pick(['Titolo', 'Titolo desc', null])),
    };
    const saves = {
      'save book': async () => {
        const doc = book();
        if (doc) await saveOne(doc);
      },
      'save author': async () => {
        const doc = author();
        if (doc) await saveOne(doc);
      },
    };
    const steps = {
      ...changes,
      author: newAuthor,
      'add in list': () => list.innerCollection && list.insert({ Titolo: name() }),
      undo: () => any(authors)?.restoreOriginal(),
      'reload list': async () => {
        await saveAll(); // a document that was moved would come a second time
        if (list.innerCollection) await attempt(() => list.reload());
      },
      'find books': async () => {
        await saveAll();
        const found = new Collection<Libro>(app, Libro);
        const asked = Array.from({ length: below(3) }, () => chance.pick(conditions));
        for (const [column, criterion] of asked) found.addFilter(column, criterion);
        const way = {
          orderBy: chance.pick(['ID', 'Titolo', 'Titolo desc, ID', 'Autore']),
          dataPagingMode: below(3),
          dataPagingPreCount: !below(2),
          dataPageSize: 1 + below(4),
        };
        chance.steps.push(JSON.stringify([...asked, way]));
        Object.assign(found, way);
        await attempt(() => found.load());
        for (let more: number = found.dataPagingMode; more;) more = await outcome(found.loadNextPage());
        const books = authors.flatMap(({ Libri }) => Libri.getLoopCollection());
        const fitting = books.filter((one) => asked.every(([, , fits]) => fits(one)));
        const keysOf = (docs: readonly Libro[]): number[] =>
          docs.map(({ ID }) => ID).toSorted((a, b) => a - b);
        // A phone's own database keeps the books of a deleted author.
        const known = found
          .getLoopCollection()
          .filter(({ IDAutore }) => authors.some(({ ID }) => ID === IDAutore));
        expect(keysOf(known)).toEqual(keysOf(fitting));
        any(found.rows)?.setDeleted(true);
        Object.assign(any(found.rows) ?? {}, { Titolo: name() });
        if (authors[0]) found.insert({ Titolo: name(), IDAutore: authors[0].ID });
        if (!(await outcome(found.save()))) {
          chance.steps.push('(refused)'); // the reader prefers the deleted one
          found.undoChanges();
          expect(await outcome(found.save())).toBe(true);
        }
        expect(found.isModified()).toBe(false);
        for (const doc of authors) await attempt(() => doc.reload({ childLevel: 2 }));
      },
      'save list': () => attempt(() => list.save()),
      'save in vain': async () => {
        const doc = below(3) ? author() : book();
        if (!line || !doc) return;
        line.loseAt(below(3));
        const good = await outcome(doc.save());
        if (!(await line.back()) && !good) doc.restoreOriginal(); // or the next save tells
      },
      ...saves,
      'save meanwhile': async () => {
        const doc = below(3) ? author() : book();
        if (doc) await saveMeanwhile(doc);
      },
      prefer: () => void (reader.IDPreferito = (book()?.ID ?? null) as number),
      'save reader': () => saveOne(reader),
      reload: async () => {
        await saveAll();
        const doc = author();
        if (doc?.loaded) await attempt(() => doc.reload({ childLevel: 2 }));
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
      const poets = await outcome(Poeta.loadCollection(open(), null, { childLevel: 2 }));
      const others = (await outcome(Autore.loadCollection(open(), null, { childLevel: 2 })))
        .getLoopCollection()
        .filter(({ ID }) => !poets.rows.some((poet) => poet!.ID === ID));
      expect(recordsOf(authors)).toEqual(recordsOf([...poets.getLoopCollection(), ...others]));
      if (list.innerCollection) {
        expect(new Set(list.rows.map((row) => row?.document))).toEqual(new Set(list.innerCollection.rows));
      }
    }
  });
}
