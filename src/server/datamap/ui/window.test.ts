import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { columns as p, stepsOf } from '../../../../test/datamap/chance.ts';
import { byChance } from '../../../../test/setup/chance.ts';
import { Spectator, type Shown } from '../../../../test/datamap/shown.ts';
import { startProcess } from '../../../../test/setup/session.ts';
import { wait } from '../../../shared/coroutine.ts';
import { publish } from '../../core/namespace.ts';
import { Session, setSessionClass } from '../../core/session/session.ts';
import type { Definition } from '../../core/ui/definition.ts';
import { RemElem } from '../../core/ui/rem-elem.ts';
import { screen } from '../../core/ui/view.ts';
import type { DataMap } from '../datamap.ts';
import '../register.ts';
import { readWindow, widen } from './window.ts';

const tree = [
  {
    class: 'Container',
    name: 'lista',
    children: [
      {
        class: 'Container',
        name: 'riga',
        children: [
          { class: 'Span', name: 'titolo' },
          { class: 'Input', name: 'pezzi' },
        ],
      },
    ],
  },
  { class: 'DataMap', name: 'eventi', p, useWindow: true, template: 'riga', fills: { titolo: 'Titolo' } },
] as const satisfies readonly Definition[];
class Long extends screen(tree) {}
publish('Test.LongList', Long);

let client: Spectator;
let map: DataMap;
beforeEach(async () => {
  startProcess();
  setSessionClass(Session);
  client = new Spectator();
  await client.start();
  await open();
});

async function open(): Promise<void> {
  map = client.session.show(Long).eventi as DataMap;
  await client.settle();
}

const list = (): Shown => client.named('lista')[0]!;

async function ask(start: unknown, end: unknown): Promise<void> {
  await client.send({ obj: list().id, id: 'onMissingRecord', content: { start, end } });
  await client.settle();
}

/** The texts by the places where the client puts them. */
const shown = (): unknown[] => {
  const texts: unknown[] = [];
  for (const row of list().children.slice(1)) if (row['d'] !== false) texts[row['rn']] = client.texts(row)[0];
  return texts;
};

test('holds and sends only the rows near those in view', async () => {
  for (let i = 0; i < 10_000; i++) map.add({ Titolo: `G${i}` });
  await client.settle();
  expect(list()).toMatchObject({ rowCount: 10_000, children: [{ n: 'riga' }] });
  const made = (): number => client.news.filter(({ id }) => id === 'ib').length;
  await ask(0, 30);
  expect([made(), shown().length]).toEqual([30, 30]);
  await ask(1, 31);
  expect([made(), shown()[30], 0 in shown()]).toEqual([0, 'G30', false]);
  expect(client.news).toHaveLength(2); // the row, and its text
  await ask(5000, 5030);
  expect([made(), shown()[5029], map.uiRows.filter((row) => row!.hasElement()).length]).toEqual([
    0,
    'G5029',
    30,
  ]);
  await ask(9990, 1e9);
  expect([made(), shown().length]).toEqual([0, 10_000]);
});

byChance('whatever happens, each row in the window shows in its place', 10, async (chance) => {
  const { seed, below } = chance;
  vi.spyOn(console, 'warn').mockReturnValue();
  onTestFinished(() => {
    RemElem.useProxy = true;
    vi.restoreAllMocks();
  });
  RemElem.useProxy = seed % 2 > 0; // pages notice changes in another way, and learn of new places in one of their own
  await open();
  let [start, end] = [0, 4];
  const steps = {
    ...stepsOf(map, below),
    scroll: () => (end = (start = below(8)) + 1 + below(6)),
  };
  for (let i = 0; i < 40; i++) {
    for (let n = below(4); n >= 0; n--) await chance.step(steps);
    if (below(2)) continue;
    await client.settle();
    await ask(start, end);
    const texts = shown();
    for (let place = start; place < Math.min(end, map.count); place++) {
      expect(texts[place]).toBe(map.uiRows[place]!['Titolo']);
    }
    expect(texts.length).toBeLessThanOrEqual(map.count);
  }
});

test('what was entered last stays beside a row that comes back to a former element', async () => {
  const [lago, monte] = ['Lago', 'Monte'].map((Titolo) => map.add({ Titolo }));
  const fieldOf = (place: number): Shown =>
    list().children.findLast((row) => row['d'] !== false && row['rn'] === place)!.children[1]!;
  const enter = (place: number, value: string): Promise<unknown> =>
    client.send({ obj: fieldOf(place).id, id: 'chgProp', content: { name: 'value', value } });
  const show = async (...deleted: [boolean, boolean]): Promise<void> => {
    [lago!.deleted, monte!.deleted] = deleted;
    await ask(0, 2);
  };
  await show(false, false);
  await enter(1, '5');
  await show(false, true);
  await show(true, false);
  await enter(0, '7');
  await show(false, false);
  expect([shown(), fieldOf(1)['v']]).toEqual([['Lago', 'Monte'], '7']);
});

test('rows that are missing load by pages; of two requests the newer one counts', async () => {
  const answers: (() => void)[] = [];
  const asked: number[] = [];
  map.query = 'scripted';
  Object.assign(map, { dataPagingMode: 1, dataPageSize: 10 });
  map.execQuery = function* (_, { page = 0 }) {
    asked.push(page);
    const rows = Array.from({ length: page < 3 ? 10 : 5 }, (_, i) => ({ Titolo: `G${page * 10 + i}` }));
    return yield* wait<unknown[]>((answer) => void answers.push(() => answer(rows)));
  };
  map.getResultCount = (result: any) => result.length;
  map.getResultRow = (result: any, i: number) => result[i];
  const answer = async (): Promise<void> => {
    await client.settle();
    for (const one of answers.splice(0)) one();
    await client.settle();
  };
  map.load();
  await answer();
  await ask(0, 5);
  expect([asked, shown().length]).toEqual([[0], 5]);
  await ask(4, 10); // the end of a list that does not know its length
  await ask(0, 4);
  await answer();
  expect([asked, map.count, list()['rowCount'], shown()[4]]).toEqual([[0, 1], 20, 20, 'G4']);
  await ask(15, 20);
  await answer();
  await ask(25, 30);
  await answer();
  await ask(29, 35);
  await answer();
  expect([asked, map.count, shown()[34]]).toEqual([[0, 1, 2, 3], 35, 'G34']);
});

/** Start and end as a client sends them, of 100 rows. */
test.each<[unknown, unknown, unknown]>([
  [10, 40, { start: 10, end: 40 }],
  [90, 500, { start: 90, end: 100 }],
  [500, 600, { start: 100, end: 100 }],
  [-1, 5, { start: 0, end: 5 }],
  [5, 4, undefined],
  ['0', 5, undefined],
  [0, Infinity, undefined],
  [0.5, 5, undefined],
])('the window from %s to %s', (start, end, window) => expect(readWindow(start, end, 100)).toEqual(window));

test.each<[start: number, end: number, width: number, wider: [number, number]]>([
  [40, 70, 50, [30, 80]],
  [0, 10, 20, [0, 20]],
  [95, 100, 20, [80, 100]],
  [10, 20, 5, [10, 20]],
  [0, 10, 500, [0, 100]],
])('%i to %i, at least %i wide', (start, end, width, [first, last]) => {
  expect(widen({ start, end }, width, 100)).toEqual({ start: first, end: last });
});
