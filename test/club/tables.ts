import { expect, test } from 'vitest';
import { schema } from '../../src/app/schema/db-corvalle.ts';
import type { Database } from '../../src/server/database/database.ts';
import type { SchemaJson } from '../../src/server/database/model/schema.ts';
import { pending, read, write } from '../database/rows.ts';
import { outcome } from '../setup/waiting.ts';

/** The club's schema as it might have been once. */
function olderSchema(): SchemaJson {
  const older = structuredClone(schema);
  const tables = Object.fromEntries(older.tables!.map((table) => [table.name, table]));
  const { Utenti, Mtb, Acconti } = tables;
  const fields = Object.fromEntries(Utenti!.fields.map((field) => [field.name, field]));
  older.tables = older.tables!.filter((table) => table !== Acconti);
  older.tables.push({ id: 'gone', name: 'Sponsor', fields: [{ name: 'Codice', datatype: 'i', pk: true }] });
  Utenti!.fields = Utenti!.fields.filter(({ name }) => !name.startsWith('Notif'));
  fields['Cognome']!.name = 'Famiglia';
  fields['Tessera']!.datatype = 'vc';
  delete fields['NickName']!.notn;
  Mtb!.name = 'Bici';
  Mtb!.fks![0]!.dr = 'r';
  return older;
}

/** What must hold of the club's tables on every database. `open` gives a new object on one that is empty at first. */
export function describeClubTables(open: () => Database): void {
  const present = { Codice: 'id', Cognome: 'vc', NickName: 'vc', Tessera: 'i', NotifTT: 'b' } as const;

  test('an update that fails loses nothing, the next one carries the rows forward', async () => {
    const old = open();
    old.schema = olderSchema();
    await outcome(old.updateSchema());
    expect(await pending(old)).toEqual([]);
    await write(
      old,
      `insert into Utenti (Codice, Nome, Famiglia, Email, ${old.quote('Password')}, Tessera)
       values ('u1', 'Ada', 'Rossi', 'a@x.it', 'p', '7')`,
    );
    await write(old, "insert into Bici (Codice, IDUtente, Nome) values ('b1', 'u1', 'Lampo')");
    await write(old, 'create table Acconti (Codice integer)'); // it is in the way of the new one

    const db = open();
    await expect(outcome(db.updateSchema())).rejects.toThrow(/acconti/i);
    expect(db.isInTransaction()).toBe(false);
    if (!db.dialect.keepsSchemaChanges) {
      expect(await pending(old)).toEqual([]);
      expect(await read(old, 'Bici', { Nome: 'vc' })).toEqual([{ Nome: 'Lampo' }]);
    }

    await write(old, 'drop table Acconti');
    await outcome(db.updateSchema());
    expect(await outcome(db.listTables())).toHaveLength(22);
    const members = await read(db, 'Utenti', present);
    expect(members.map((row) => ({ ...row, Codice: String(row['Codice']).trimEnd() }))).toEqual([
      {
        Codice: 'u1',
        Cognome: 'Rossi',
        NickName: '',
        Tessera: 7,
        NotifTT: true,
      },
    ]);
    expect(await read(db, 'Mtb', { Nome: 'vc' })).toEqual([{ Nome: 'Lampo' }]);
  });

  test('a second start changes nothing', async () => {
    const db = open();
    expect(await pending(db)).toEqual([]);
    const executed: string[] = [];
    db.executeCommands = function* (list): Generator<unknown, void> {
      executed.push(...list.map(({ sql }) => sql));
      yield;
    };
    await outcome(db.updateSchema());
    expect(executed).toEqual([]);
  });

  test('a member marks a memo as read once', async () => {
    const db = open();
    const mark = `insert into BachecaLettura values ('u1', 'm1', ${db.toSql(new Date(0), 'dt')})`;
    await write(db, mark);
    await expect(write(db, mark)).rejects.toThrow(/unique|duplicate/i);
    await write(db, mark.replace('m1', 'm2'));
  });
}
