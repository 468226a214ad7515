/*
 * Runs random steps against lists that load from SQLite and compares the outcome with what it
 * should be. The first test drives a screen through a client and checks the shown texts against
 * the books array, which also filled the table. The second changes the copies of two books held in
 * one session, then reads them again through a fresh session. Authors and books are stored once
 * before the tests, while copies are set up anew in each run of the second.
 */
import { beforeAll, beforeEach, expect, vi } from 'vitest';
import '../../src/server/datamap/register.ts';
import '../../src/server/documents/register.ts';
import '../../src/server/database/drivers/sqlite/schema.ts';
import { publish } from '../../src/server/core/namespace.ts';
import { Session, setSessionClass } from '../../src/server/core/session/session.ts';
import type { Definition } from '../../src/server/core/ui/definition.ts';
import { RemElem } from '../../src/server/core/ui/rem-elem.ts';
import { screen } from '../../src/server/core/ui/view.ts';
import { SQLite } from '../../src/server/database/drivers/sqlite/sqlite.ts';
import { Spectator } from '../datamap/shown.ts';
import { byChance } from '../setup/chance.ts';
import { startProcess, turns } from '../setup/session.ts';
import { useSQLite } from '../setup/sqlite.ts';
import { outcome } from '../setup/waiting.ts';
import { addLibrary, Autore, Copia, databaseOf, librarySession, Libro } from './library.ts';

/** Each author's row lists all books of that author; another list has those of the current one that a field names. */
const tree = [
  { class: 'Input', name: 'campo' },
  {
    class: 'Container',
    name: 'lista',
    children: [
      {
        class: 'Container',
        name: 'riga',
        children: [
          { class: 'Span', name: 'nome' },
          { class: 'Container', name: 'elenco', children: [{ class: 'Span', name: 'titolo' }] },
        ],
      },
    ],
  },
  { class: 'Container', name: 'scelti', children: [{ class: 'Span', name: 'scelto' }] },
  {
    class: 'Collection',
    name: 'autori',
    of: () => Autore,
    autoLoad: true,
    orderBy: 'Nome',
    template: 'riga',
    fills: { nome: 'Nome' },
    children: [
      {
        class: 'Collection',
        name: 'libri',
        of: () => Libro,
        autoLoad: true,
        orderBy: 'ID',
        template: 'titolo',
        fills: { titolo: 'ID' },
      },
    ],
  },
  {
    class: 'Collection',
    name: 'libriScelti',
    of: () => Libro,
    autoLoad: true,
    orderBy: 'ID',
    template: 'scelto',
    fills: { scelto: 'ID' },
  },
] as const satisfies readonly Definition[];

class Shelves extends screen(tree) {
  override onLoad(): void {
    // Both book lists follow the ID of autori, but libri is nested in it and is filled for each
    // author's row, whereas libriScelti follows the current row. Its second condition follows the
    // field.
    this.libri.addDOFilter('IDAutore', this.autori, 'ID');
    this.libriScelti.addDOFilter('IDAutore', this.autori, 'ID');
    this.libriScelti.addDOFilter('Titolo', this.campo, 'value');
  }
}
publish('Test.Shelves', Shelves);

class ShelfSession extends Session {
  override initSession(): void {
    addLibrary(this, SQLite);
  }
}

useSQLite();
/**
 * Authors 1 to 5 get six books each, two of each title, and author 6 gets none. For i = 1 the
 * author is 1 + 7 % 5 = 3 and the title b.
 */
const books = Array.from({ length: 30 }, (_, i) => ({
  ID: i + 1,
  IDAutore: 1 + ((i * 7) % 5),
  Titolo: 'abc'[i % 3]!,
}));
beforeAll(async () => {
  const db = databaseOf(librarySession(SQLite));
  await outcome(db.updateSchema());
  const write = (sql: string) => outcome(db.executeSQL(sql, false, []));
  // The names are distinct and their order differs from that of the IDs: IDs 1 to 6 become n5, n3,
  // n1, n6, n4, n2, so sorting by Nome starts with author 3.
  for (let i = 1; i <= 6; i++) await write(`insert into Autori (ID, Nome) values (${i}, 'n${(i * 5) % 7}')`);
  for (const { ID, IDAutore, Titolo } of books)
    await write(`insert into Libri (ID, IDAutore, Titolo) values (${ID}, ${IDAutore}, '${Titolo}')`);
});
beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  startProcess();
  setSessionClass(ShelfSession);
});

byChance('lists have what their conditions ask for, whatever those follow', 10, async (chance) => {
  const { seed, below, pick } = chance;
  // The property sits on the class and outlasts a run, so each run sets it either way.
  RemElem.useProxy = seed % 2 > 0; // pages notice changes in another way
  const client = new Spectator();
  await client.start();
  const view = client.session.show(Shelves);
  const { autori, libriScelti, campo, scelti } = view;
  if (below(2))
    Object.assign(libriScelti, {
      pageSize: 1 + below(3),
      dataPagingMode: below(3),
      dataPageSize: 1 + below(4),
    });
  /** A user scrolls to the end of the list. */
  const scroll = async (): Promise<void> => {
    // The chosen list should hold two books at most, as an author has two of each title, so 20
    // rounds are ample even with one row a page. The element is looked up anew each time to see
    // its current moreRows.
    for (let more = 20; more; more--) {
      const { id, moreRows } = client.named('scelti')[0]!;
      if (!moreRows) return;
      await client.send({ obj: id, id: 'onNextPage' });
      await client.settle();
      await turns(20);
      await client.settle();
    }
    throw new Error('The list has no end');
  };
  // Steps that discard their result with void aren't waited for, so the next one can start while a
  // load is still going on. After a search that finds nothing there may be no row to pick, and the
  // hidden flag then goes to a throwaway object.
  const steps = {
    // The title d and null match no book, so both should empty the chosen list.
    type: () => void (campo.value = pick(['a', 'b', 'c', 'd', null])),
    'next author': () => void (autori.position = below(6)),
    sort: () => void (autori.orderBy = pick(['Nome', 'Nome desc', 'ID'])),
    'hide or show author': () => Object.assign(pick(autori.rows) ?? {}, { hidden: below(2) === 1 }),
    'reload authors': () => void autori.reload(),
    'search author': () => autori.search(pick(['n3', 'n', 'x', null])),
    'reload books': () => void libriScelti.reload(),
    'hide or show list': () => void (scelti.visible = below(2) === 1),
    wait: () => turns(below(6)),
  };
  await client.settle();
  for (let i = 0; i < 20; i++) {
    for (let n = below(5); n >= 0; n--) await chance.step(steps);
    // A step may have hidden the list, and its texts are compared below.
    scelti.visible = true;
    await client.settle();
    await turns(20);
    await client.settle();
    await scroll();
    // Leaving out the title means any title, while null is compared like a value and matches
    // nothing. Without an author the result is empty too.
    const idsOf = (author: Autore | null | undefined, title?: string | null) =>
      books
        .filter(
          ({ IDAutore, Titolo }) => IDAutore === author?.ID && (title === undefined || Titolo === title),
        )
        .map(({ ID }) => String(ID));
    const textsIn = (name: string) => client.texts(client.named(name)[0]!);
    // Each author's name is followed by the IDs of that author's books: author 1 gives n5, 1, 6,
    // 11, 16, 21, 26, and author 6 just n2.
    expect(textsIn('lista')).toEqual(autori.uiRows.flatMap((row) => [row!.Nome, ...idsOf(row)]));
    expect(textsIn('scelti')).toEqual(idsOf(autori.row, (campo.value ?? null) as string | null));
  }
  await client.end();
});

byChance('children that have something in common keep to themselves', 5, async (chance) => {
  const { below, pick } = chance;
  const [app, db] = [librarySession(SQLite), databaseOf(librarySession(SQLite))];
  // Copies left by an earlier run would upset the count in elsewhere, which starts at the four
  // rows inserted next.
  await outcome(db.executeSQL('delete from Copie', false, []));
  for (let i = 0; i < 4; i++) {
    await outcome(
      db.executeSQL(`insert into Copie (IDLibro, Scaffale) values (${1 + (i % 2)}, 'T')`, false, []),
    );
  }
  const open = async (session: Session, ID: number): Promise<Libro> => {
    const book = new Libro(session, { ID });
    await outcome(book.load());
    await outcome(book.InSala.load());
    return book;
  };
  // Both books share one session, so a copy can move between their lists.
  const shelves = [await open(app, 1), await open(app, 2)] as const;
  let elsewhere = 4;
  // Deleted copies can stay in the list until a save, so they are left out; with none remaining
  // the steps do nothing.
  const copy = () =>
    pick(
      pick(shelves)
        .InSala.getLoopCollection()
        .filter(({ deleted }) => !deleted),
    );
  const save = async () => {
    for (const book of shelves) expect(await outcome(book.save())).toBe(true);
  };
  const steps = {
    // No shelf is given. The new copy is found again in the stored list only if it has taken S
    // from the list's condition.
    insert: () => pick(shelves).InSala.insert({}),
    remove: () => copy()?.setDeleted(true),
    move: () => {
      const one = copy();
      if (one) pick(shelves).InSala.add(one);
    },
    'to another shelf': async () => {
      // Pending changes are stored first, since both lists are reloaded at the end. With its new
      // shelf the copy no longer meets the condition of InSala, and elsewhere counts it from then
      // on.
      await save();
      const one = copy();
      if (!one) return;
      one.Scaffale = 'T';
      elsewhere++;
      await save();
      for (const book of shelves) await outcome(book.InSala.reload());
    },
    save,
    reload: async () => {
      await save();
      await outcome(pick(shelves).InSala.reload());
    },
  };
  // Sorting by ID evens out the order that inserts and moves leave behind. Deleted copies aren't
  // filtered here, so one still listed after a save would fail the comparison.
  const idsOf = (book: Libro) =>
    book.InSala.getLoopCollection()
      .toSorted((one, other) => one.ID - other.ID)
      .map(({ ID, Scaffale }) => [ID, Scaffale]);
  for (let i = 0; i < 10; i++) {
    for (let n = below(6); n >= 0; n--) await chance.step(steps);
    await save();
    // A new session reads the rows from the database instead of meeting the documents already held
    // by app.
    const session = librarySession(SQLite);
    for (const book of shelves) expect(idsOf(book)).toEqual(idsOf(await open(session, book.ID)));
    const others = await outcome(Copia.loadCollection(session, { Scaffale: 'T' }));
    expect(others.length).toBe(elsewhere);
  }
});
