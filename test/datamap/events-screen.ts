import { publish } from '../../src/server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../src/server/core/ui/definition.ts';
import { screen } from '../../src/server/core/ui/view.ts';
import { SQLite } from '../../src/server/database/drivers/sqlite/sqlite.ts';
import type { DatabaseSession } from '../../src/server/database/model/session.ts';
import type { SelectQuery } from '../../src/server/database/model/query.ts';
import '../../src/server/datamap/register.ts';
import type { InRow, RowOf } from '../../src/server/datamap/ui/definition.ts';
import { outcome } from '../setup/waiting.ts';

/** A table and a screen that lists its rows, as an app writes them. */

export class Rides extends SQLite {
  constructor(app: DatabaseSession) {
    super(app);
    this.schema.name = 'Test.Rides';
  }
}
publish('Test.Rides', Rides);

export async function fillRides(count: number): Promise<void> {
  const db = new Rides({ id: 'fill' } as DatabaseSession);
  const write = (sql: string, values: unknown[] = []): Promise<unknown> =>
    outcome(db.executeSQL(sql, false, values));
  await write('drop table if exists Evento');
  await write(
    'create table Evento (Codice integer primary key, Titolo text, Foto text, Data text, Posti integer)',
  );
  for (let i = 0; i < count; i++) {
    const day = String((i % 28) + 1).padStart(2, '0');
    await write('insert into Evento values (?, ?, ?, ?, ?)', [
      i,
      `Giro ${i}`,
      `/foto/${i}.jpg`,
      `2025-05-${day}`,
      3,
    ]);
  }
}

const query: SelectQuery = {
  type: 's',
  dm: 'Test.Rides',
  select: ['Codice', 'Titolo', 'Foto', 'Data', 'Posti'].map((expr) => ({ expr, from: '' })),
  from: [{ expr: 'Evento' }],
};

/** The element that stands for one ride. */
export const riga = {
  class: 'Container',
  name: 'riga',
  children: [
    { class: 'Image', name: 'foto', style: { height: '20px' } },
    { class: 'Span', name: 'titolo' },
    { class: 'Span', name: 'posti' },
    { class: 'Button', name: 'iscrivi', innerText: 'Partecipo', _on: { onClick: 'partecipa' } },
  ],
} as const;

export const eventi = {
  class: 'DataMap',
  name: 'eventi',
  query,
  p: [
    { name: 'Codice', datatype: 'i', pk: true, unbound: false },
    { name: 'Titolo', datatype: 'vc', unbound: false },
    { name: 'Foto', datatype: 'vc', unbound: false },
    { name: 'Data', datatype: 'da', unbound: false },
    { name: 'Posti', datatype: 'i', unbound: false },
  ],
  orderBy: 'Codice',
  autoLoad: true,
  template: 'riga',
  fills: { foto: 'Foto', 'foto.alt': 'Titolo', titolo: 'Titolo', posti: 'Posti', 'foto.title': 'Data' },
  _on: { onRowComposition: 'componi' },
} as const;

const tree = [
  { class: 'Container', name: 'lista', children: [riga] },
  eventi,
] as const satisfies readonly Definition[];

export class RideList extends screen(tree) implements HandlersOf<typeof tree> {
  partecipa(_event: unknown, { row }: InRow<RideList['eventi']>): void {
    row.Posti = row.Posti! - 1;
  }
  componi(row: RowOf<RideList['eventi']>, element: RideList['riga']): void {
    element.iscrivi.disabled = !row.Posti;
  }
}
publish('Test.RideList', RideList);
