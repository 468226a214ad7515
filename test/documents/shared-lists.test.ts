import { beforeEach, expect, vi } from 'vitest';
import '../../src/server/datamap/register.ts';
import '../../src/server/documents/register.ts';
import { breathe } from '../../src/shared/coroutine.ts';
import { publish } from '../../src/server/core/namespace.ts';
import { Session, setSessionClass } from '../../src/server/core/session/session.ts';
import type { Definition } from '../../src/server/core/ui/definition.ts';
import { RemElem } from '../../src/server/core/ui/rem-elem.ts';
import { screen } from '../../src/server/core/ui/view.ts';
import type { Collection } from '../../src/server/documents/collection.ts';
import { Sent } from '../../src/server/documents/sent.ts';
import { withState } from '../../src/server/sync/transport.ts';
import { Spectator } from '../datamap/shown.ts';
import { byChance } from '../setup/chance.ts';
import { startProcess } from '../setup/session.ts';
import { outcome } from '../setup/waiting.ts';
import { Autore, Libro } from './library.ts';

/** A list with a form, and another list; both may show the same documents, or one of them alone. */
const tree = [
  { class: 'Input', name: 'campo' },
  { class: 'Container', name: 'lista', children: [{ class: 'Span', name: 'titolo' }] },
  { class: 'Container', name: 'altra', children: [{ class: 'Span', name: 'altro' }] },
  {
    class: 'Collection',
    name: 'libri',
    of: () => Libro,
    template: 'titolo',
    fills: { titolo: 'Titolo', campo: 'Titolo' },
  },
  { class: 'Collection', name: 'altri', of: () => Libro, template: 'altro', fills: { altro: 'Titolo' } },
] as const satisfies readonly Definition[];
class Twice extends screen(tree) {}
publish('Test.ShownTwice', Twice);

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  startProcess();
  setSessionClass(Session);
});

byChance('lists that show the same documents agree with them', 40, async (chance) => {
  const { seed, below, pick } = chance;
  RemElem.useProxy = seed % 2 > 0; // pages notice changes in another way
  const client = new Spectator();
  await client.start();
  const { session } = client;
  const { libri, altri } = session.show(Twice);
  const lists = [libri, altri] as Collection<Libro>[];
  altri.pageSize = pick([0, 2, 3]);
  const title = (): string => `${'abc'[below(3)]}${below(1000)}`;
  const authors = [1, 2].map((ID) => {
    const author = new Autore(session, { ID });
    for (let i = 0; i < 8; i++) author.Libri.add({ ID: 100 * ID + i, Titolo: title(), IDAutore: ID });
    for (const book of author.Libri.getLoopCollection()) book.loaded = true;
    author.setOriginal(1);
    return author;
  });
  let lastKey = 1000;
  const children = (): Collection<Libro> => pick(authors).Libri;
  const book = (): Libro | undefined => pick(children().getLoopCollection());
  const row = (): Libro | undefined => pick(pick(lists).getLoopCollection());
  const shownList = (): Collection<Libro> | undefined => pick(lists.filter((list) => list.innerCollection));
  const steps = {
    show: () => void (pick(lists).collection = pick([children(), children(), null])),
    'show the same': () => void (altri.collection = libri),
    'show one': () => void (altri.document = row()),
    insert: () => children().insert({ Titolo: title() }),
    'insert first': () => children().insert({ Titolo: title() }, { index: 0 }),
    'insert in list': () => shownList()?.insert({ Titolo: title() }),
    remove: () => shownList()?.remove(),
    delete: () => book()?.setDeleted(true),
    undo: () => pick(authors).restoreOriginal(),
    rename: () => Object.assign(book() ?? {}, { Titolo: title() }),
    move: () => {
      const one = book();
      if (one) children().add(one);
    },
    hide: () => Object.assign(row() ?? {}, { hidden: below(2) === 1 }),
    sort: () => void (pick([...lists, children()]).orderBy = pick(['Titolo', 'Titolo desc', null])),
    clear: () => below(4) || children().clear(),
    'undo in list': () => shownList()?.undoChanges(),
    duplicate: () => {
      const one = row()?.document.duplicate();
      if (one) children().add(one);
    },
    'read again': () => {
      const one = pick(authors);
      one.loadFromJSON(one.intoJSON(withState), withState);
    },
    'save elsewhere': async () => {
      const one = pick(authors);
      await outcome(
        Sent.during(one, 1, {
          *save(sent) {
            yield* breathe();
            const version = Autore.fromJSON(session, one.intoJSON(withState), withState);
            for (const saved of version.Libri.getLoopCollection()) saved.ID ??= ++lastKey;
            version.afterSaveReset(1);
            sent.takeOver(version, true);
          },
        }),
      );
      expect(one.isModified()).toBe(false);
    },
    position: () => void (pick(lists).position = below(4)),
    'take over': () => children().copyFromCollection(pick(authors).clone(1).Libri),
    type: async () => {
      await client.settle();
      const [one, value] = [libri.row, title()];
      if (!one) return;
      const obj = client.named('campo')[0]!.id;
      await client.send({ obj, id: 'chgProp', content: { name: 'value', value } });
      expect(one.Titolo).toBe(value);
    },
  };
  for (let i = 0; i < 20; i++) {
    for (let n = below(6); n >= 0; n--) await chance.step(steps);
    await client.settle();
    for (const [list, name] of [
      [libri, 'lista'],
      [altri, 'altra'],
    ] as const) {
      const reach = list.pageSize ? list.rowsInReach : Infinity;
      expect(client.texts(client.named(name)[0]!)).toEqual(
        list.uiRows.slice(0, reach).map((one) => one!.Titolo),
      );
      if (!list.innerCollection) continue;
      const docs = (of: Collection<any>) => new Set(of.rows.map((one) => one!.document));
      expect(docs(list)).toEqual(docs(list.collection));
      expect(new Set(list.uiRows)).toEqual(new Set(list.rows.filter((one) => one!.isVisible())));
    }
    expect(client.named('campo')[0]!['v'] ?? null).toBe(libri.row?.Titolo ?? null);
  }
  await client.end();
});
