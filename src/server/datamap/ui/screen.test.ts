import { beforeAll, beforeEach, expect, test } from 'vitest';
import { fillRides, RideList } from '../../../../test/datamap/events-screen.ts';
import { Spectator } from '../../../../test/datamap/shown.ts';
import { startProcess } from '../../../../test/setup/session.ts';
import { useSQLite } from '../../../../test/setup/sqlite.ts';
import { Session, setSessionClass } from '../../core/session/session.ts';
import type { Definition } from '../../core/ui/definition.ts';
import { screen } from '../../core/ui/view.ts';

useSQLite();
beforeAll(() => fillRides(3));

class RideSession extends Session {
  override onStart(): void {
    this.show(RideList);
  }
}

let client: Spectator;
let view: RideList;
beforeEach(async () => {
  startProcess();
  setSessionClass(RideSession);
  client = new Spectator();
  await client.start();
  await client.settle();
  view = client.session.views[0] as RideList;
});

test('a list shows the rows of a table, and a button in it gets its row', async () => {
  const [list] = client.named('lista');
  const rows = ['Giro 0', '3', 'Partecipo', 'Giro 1', '3', 'Partecipo', 'Giro 2', '3', 'Partecipo'];
  expect(client.texts(list!)).toEqual(rows);
  expect(client.news.filter(({ id }) => id === 'ib')).toHaveLength(3); // each came with all that it shows
  expect(client.named('foto')[1]).toMatchObject({ src: '/foto/1.jpg', alt: 'Giro 1' });

  const button = client.named('iscrivi')[1]!;
  const press = async (): Promise<unknown[]> => {
    await client.send({ obj: button.id, id: 'onClick' });
    return (await client.settle()).news.map(({ obj, cnt }) => [obj, cnt]);
  };
  const posti = client.named('posti')[1]!.id;
  expect(await press()).toEqual([[posti, { t: 2 }]]);
  await press();
  expect(await press()).toEqual([
    [posti, { t: 0 }],
    [button.id, { disabled: true }],
  ]);
  await press();
  expect(view.eventi.rows[1]!.Posti).toBe(0);
});

test('the compiler and the first start find names that lead nowhere', () => {
  const list = { class: 'Container', name: 'lista', children: [{ class: 'Span', name: 'riga' }] } as const;
  const p = [{ name: 'Titolo', datatype: 'vc' }] as const;
  // @ts-expect-error there is no element "righe"
  screen([list, { class: 'DataMap', name: 'm', p, template: 'righe' }]);
  // @ts-expect-error a Span has no "src"
  screen([list, { class: 'DataMap', name: 'm', p, template: 'riga', fills: { 'riga.src': 'Titolo' } }]);
  // @ts-expect-error there is no column "Nome"
  screen([list, { class: 'DataMap', name: 'm', p, template: 'riga', fills: { riga: 'Nome' } }]);
  const right = [
    list,
    { class: 'DataMap', name: 'm', p, template: 'riga', fills: { riga: 'Titolo' } },
  ] as const;
  screen(right satisfies readonly Definition[]);
});
