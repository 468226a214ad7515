/*
 * Puts random changes through lists with groups, paging and a nested list per row, and compares
 * the texts a client holds with texts worked out from the data maps. Two screens share the same
 * maps and differ in where headers and footers stand; a run shows one of them. `contentOf` and
 * `groupContent` compute the expected texts from the live rows, so they must follow the order of
 * the elements in the screens. A client applies its commands in `settle`, which therefore comes
 * before each look at its elements.
 */
import { beforeEach, expect, vi } from 'vitest';
import { publish } from '../../src/server/core/namespace.ts';
import { Session, setSessionClass } from '../../src/server/core/session/session.ts';
import type { Definition } from '../../src/server/core/ui/definition.ts';
import { RemElem } from '../../src/server/core/ui/rem-elem.ts';
import { screen } from '../../src/server/core/ui/view.ts';
import type { DataMap } from '../../src/server/datamap/datamap.ts';
import type { QueryRow } from '../../src/server/datamap/row.ts';
import '../../src/server/datamap/register.ts';
import type { InRow } from '../../src/server/datamap/ui/definition.ts';
import type { DataGroup } from '../../src/server/datamap/ui/groups.ts';
import { byChance, type Chance } from '../setup/chance.ts';
import { startProcess } from '../setup/session.ts';
import { columns as p, newRow, stepsOf } from './chance.ts';
import { Spectator } from './shown.ts';

const text = (innerText: string) => ({ class: 'Span', innerText }) as const;
/**
 * The order of the children matters: `press` takes the first two by position, and `contentOf`
 * lists the texts in this order. The dot after `persona` is fixed text, so a person inserted
 * behind it shows up in the comparison.
 */
const row = {
  class: 'Container',
  name: 'riga',
  children: [
    { class: 'Span', name: 'titolo' },
    { class: 'Button', name: 'tasto', _on: { onClick: 'apri' } },
    { class: 'Span', name: 'capo' },
    { class: 'Input', name: 'qui' },
    { class: 'Input', name: 'pezzi' },
    { class: 'Input', name: 'scelta', type: 'select' },
    { class: 'Container', name: 'elenco', children: [{ class: 'Span', name: 'persona' }, text('.')] },
  ],
} as const;
/** A button in a row asks something, and the answer changes the row. */
function ask({ app }: Session['views'][number], row: QueryRow): void {
  // Holds on to the row of the click, so a later answer changes that row even if another is
  // current by then. A yes for Codice 12 makes the title `r12`; a no leaves it.
  const rename = (yes: boolean): void => {
    if (yes) row.setValue('Titolo', `r${row['Codice']}`);
  };
  (app.confirm as (text: string, done: typeof rename) => void)(titleOf(row) ?? '', rename);
}

const header = { class: 'Span', name: 'testo' } as const;
const footer = { class: 'Span', name: 'piede' } as const;

/**
 * `fills` ties a named element to a column, while `feeds` gives a widget the rows of the map. Each
 * event has its own `persone`: `capo` shows the current person of the row it stands in, `nome`
 * that of the current event.
 */
const maps = [
  { class: 'Input', name: 'campo' },
  { class: 'Input', name: 'nome' },
  { class: 'Input', name: 'tutti', type: 'select' },
  {
    class: 'DataMap',
    name: 'eventi',
    p,
    template: 'riga',
    headerTemplate: 'testa',
    footerTemplate: 'piede',
    fills: { titolo: 'Titolo', qui: 'Titolo', campo: 'Titolo', testo: 'Titolo' },
    feeds: { tutti: ['Titolo'] },
    children: [
      {
        class: 'DataMap',
        name: 'persone',
        p,
        template: 'persona',
        fills: { persona: 'Titolo', capo: 'Titolo', nome: 'Titolo' },
        feeds: { scelta: ['Titolo'] },
      },
    ],
  },
] as const;

/** Headers and footers stand between the rows. */
const between = [
  {
    class: 'Container',
    name: 'lista',
    children: [
      text('first'),
      { class: 'Container', name: 'testa', children: [header] },
      row,
      footer,
      text('last'),
    ],
  },
  ...maps,
] as const satisfies readonly Definition[];
class Between extends screen(between) {
  apri(_event: unknown, { row }: InRow<Between['eventi']>): void {
    ask(this, row);
  }
}
publish('Test.RowsBetweenHeaders', Between);

/** Each header holds the rows of its group, and its footer. */
const around = [
  {
    class: 'Container',
    name: 'lista',
    children: [
      text('first'),
      {
        class: 'Container',
        name: 'testa',
        children: [header, { class: 'Container', name: 'righe', children: [row] }, footer],
      },
      text('last'),
    ],
  },
  ...maps,
] as const satisfies readonly Definition[];
class Around extends screen(around) {
  apri(_event: unknown, { row }: InRow<Around['eventi']>): void {
    ask(this, row);
  }
}
publish('Test.RowsInHeaders', Around);

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  startProcess();
  setSessionClass(Session);
});

const titleOf = (one: QueryRow | null | undefined): string | null => (one?.['Titolo'] as string) ?? null;
/** What somebody has entered beside a row, in a field that shows no column. */
const pieces = new WeakMap<QueryRow, string>();
/**
 * A `pageSize` of 0 means no paging, so all rows count. Otherwise, with 5 in reach of 8, those at
 * indexes 0 to 4 do.
 */
const inReach = (map: DataMap): QueryRow[] =>
  (map.uiRows as QueryRow[]).filter((_, i) => !map.pageSize || i < map.rowsInReach);

/** What a row shows: its title, the current one of its people, and all of them. */
function contentOf(one: QueryRow): unknown[] {
  const people = one['persone'] as DataMap;
  const all = (people.uiRows as QueryRow[]).map(titleOf);
  // The people come twice after the entered pieces: the select `scelta` is fed all of them,
  // `elenco` shows those in reach. With title A, no pieces and people x, y, z, of which x is
  // current and two are in reach, this gives A, x, A, x, y, z, x, y and the dot.
  return [
    titleOf(one),
    titleOf(people.row),
    titleOf(one),
    pieces.get(one) ?? null,
    ...all,
    ...inReach(people).map(titleOf),
    '.',
  ].filter((part) => part !== null);
}

function groupContent(map: DataMap, group: DataGroup): unknown[] {
  const showing = new Set(inReach(map));
  const rows = group.rows.filter((one) => showing.has(one as QueryRow)) as QueryRow[];
  // A group whose rows are all out of reach must show neither header nor footer.
  if (!rows.length) return [];
  const content = group.groups
    ? group.groups.flatMap((inner) => groupContent(map, inner))
    : rows.flatMap(contentOf);
  // The header has the title of the first row in reach. The footer text must stay the same as in
  // `onFooterComposition` below, which also takes `cardinality` and not the number of rows in
  // reach.
  return [titleOf(rows[0]), ...content, `= ${group.cardinality}`];
}

byChance(
  'lists, their groups, lists in their rows and forms show what the data say',
  40,
  async (chance: Chance) => {
    const { seed, below } = chance;
    RemElem.useProxy = seed % 2 > 0; // pages notice changes in another way
    const client = new Spectator();
    await client.start();
    client.session.onConnectingClient = (settings) => void (settings.clientRole = 'rw');
    const view = client.session.show<Between | Around>(chance.pick([Between, Around]));
    const map = view.eventi as DataMap;
    map.pageSize = chance.pick([0, 0, 3, 5]);
    map.groupBy = chance.pick([null, 'Tipo', 'Tipo, Luogo']);
    map.onFooterComposition = (group, element) =>
      void Object.assign(element, { innerText: `= ${group.cardinality}` });
    (view.persone as DataMap).pageSize = chance.pick([0, 2]);
    const steps = stepsOf(map, below);
    const everybody = [client];
    /** What anybody types into a field goes to the row that shows there. */
    const type = async (field: string, shownThere: () => QueryRow | null | undefined): Promise<void> => {
      const author = chance.pick(everybody);
      await author.settle();
      // The row is taken before anything is sent, because a new title may reorder the list. One
      // number out of a billion makes it unlikely that the title was there already.
      const [row, value] = [shownThere(), `t${below(1e9)}`];
      if (!row) return;
      const obj = author.named(field)[0]!.id;
      await author.send({ obj, id: 'chgProp', content: { name: 'value', value } });
      expect(titleOf(row)).toBe(value);
    };
    /** Anybody presses the button in a row: the question is about what stands beside it. */
    const press = async (): Promise<void> => {
      const person = await chance.pick(everybody).settle();
      const shown = person.named('riga').filter((one) => one['d'] !== false);
      if (!shown.length) return;
      const [title, button] = chance.pick(shown).children;
      await person.send({ obj: button!.id, id: 'onClick' });
      expect(person.session.popupBoxContent.at(-1)).toBe(title!['t']);
    };
    const write = async (): Promise<void> => {
      const person = await chance.pick(everybody).settle();
      const shown = person.named('riga').filter((one) => one['d'] !== false);
      if (!shown.length) return;
      const field = chance.pick(shown).children.find((one) => one['n'] === 'qui')!;
      // The row is found by the title its field shows. This has to happen before the new value is
      // sent, as the title no longer matches afterwards.
      const row = map.rows.find((one) => titleOf(one) === field['v']);
      const value = `w${below(1e9)}`;
      await person.send({ obj: field.id, id: 'chgProp', content: { name: 'value', value } });
      expect(titleOf(row)).toBe(value);
    };
    const order = async (): Promise<void> => {
      const person = await chance.pick(everybody).settle();
      const shown = person.named('riga').filter((one) => one['d'] !== false);
      if (!shown.length) return;
      const { children } = chance.pick(shown);
      const row = map.rows.find((one) => titleOf(one) === children[0]!['t']) as QueryRow;
      // No column holds this entry, so `contentOf` reads it from here. The key is the row itself,
      // hence the expected text moves along when the list is sorted or grouped anew.
      pieces.set(row, `${below(9)} pieces`);
      const obj = children.find((one) => one['n'] === 'pezzi')!.id;
      await person.send({ obj, id: 'chgProp', content: { name: 'value', value: pieces.get(row) } });
    };
    const answer = async (): Promise<void> => {
      const [cbId] = Object.keys(client.session.popupBoxCallback);
      if (cbId) await chance.pick(everybody).send({ id: 'popupBoxReturn', content: { cbId, res: true } });
    };
    // Without rows the pick is from a list with one undefined, so the result is undefined and the
    // steps that use it change nothing.
    const inner = (): DataMap | undefined =>
      (chance.pick(map.rows.length ? map.rows : [undefined]) as QueryRow)?.['persone'];
    Object.assign(steps, {
      group: () => void (map.groupBy = chance.pick([null, 'Tipo', 'Tipo, Luogo'])),
      'show all': () => below(10) || (map.pageSize = 0),
      person: () => inner()?.add(newRow(below)),
      'person first': () => inner()?.add(newRow(below), { index: 0 }),
      'person goes': () => inner()?.remove(),
      'person hides': () => Object.assign(inner()?.rows[0] ?? {}, { hidden: below(2) === 1 }),
      'person changes': () => inner()?.row?.setValue('Titolo', newRow(below)['Titolo']),
      'person sort': () => Object.assign(inner() ?? {}, { orderBy: 'Titolo' }),
      'person next': () => Object.assign(inner() ?? {}, { position: below(3) }),
      'more people': () => inner()?.nextPage(),
      press,
      write,
      order,
      answer,
      'type title': () => type('campo', () => map.row),
      'type name': () => type('nome', () => (map.row?.['persone'] as DataMap | undefined)?.row),
    });
    for (let i = 0; i < 40; i++) {
      // Takes one to four steps, as `below(4)` gives 0 to 3 and the loop includes 0. About half
      // the rounds then skip the check, so that changes also pile up between two looks.
      for (let n = below(4); n >= 0; n--) await chance.step(steps);
      if (below(2)) continue;
      await client.settle();
      const shown = (who: Spectator) => who.texts(who.named('lista')[0]!);
      const rows = map.groups
        ? map.groups.flatMap((group) => groupContent(map, group))
        : inReach(map).flatMap(contentOf);
      expect(shown(client)).toEqual(['first', ...rows, 'last']);
      expect(Boolean(client.named('lista')[0]!['moreRows'])).toBe(inReach(map).length < map.count);
      const persone = map.row?.['persone'] as DataMap | undefined;
      const forms = (who: Spectator) => [
        ...['campo', 'nome'].map((field) => who.named(field)[0]!['v'] ?? null),
        ...who.texts(who.named('tutti')[0]!),
      ];
      // `tutti` is fed all of `uiRows`, so paging must not shorten this part, unlike the list
      // above.
      expect(forms(client)).toEqual([
        titleOf(map.row),
        titleOf(persone?.row),
        ...(map.uiRows as QueryRow[]).map(titleOf),
      ]);
      // In about one check of eight another client joins with the same session id, until there are
      // three. It starts from the screen as it stands, whereas the first has followed the changes
      // one by one, and both must end up with the same texts.
      if (everybody.length < 3 && !below(8)) {
        everybody.push(new Spectator(client.sid));
        await everybody.at(-1)!.start();
      }
      for (const guest of everybody) {
        await guest.settle();
        expect([shown(guest), forms(guest)]).toEqual([shown(client), forms(client)]);
      }
    }
    await client.end();
  },
);
