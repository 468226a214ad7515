import { expect, test } from 'vitest';
import { clubDatabase } from '../../src/app/schema/db-corvalle.ts';
import { Postgres } from '../../src/server/database/drivers/postgres/postgres.ts';
import '../../src/server/database/drivers/postgres/schema.ts';
import { read, write } from '../database/rows.ts';
import { databaseSession } from '../database/session.ts';
import { useDatabase } from '../setup/database.ts';
import { describeClubTables } from './tables.ts';

const place = useDatabase();
const Club = clubDatabase(Postgres);

function open(): Postgres {
  const db = new Club(databaseSession());
  db.setOptions(place.url);
  db.createDb = function* () {}; // the parent process is not asked here
  return db;
}

describeClubTables(open);

test('what refers to a deleted row goes with it, or holds it', async () => {
  const db = open();
  const time = "'2024-05-01T06:00:00Z'";
  await write(
    db,
    `insert into Utenti (Codice, Nome, Cognome, NickName, Email, "Password") values ('u2', 'B', 'B', 'b', 'b', 'b')`,
  );
  await write(db, `insert into Mtb (Codice, IDUtente) values ('b2', 'u2')`);
  await write(
    db,
    `insert into Video (Codice, Tipo, Titolo, Anno, LInk, IDUtente) values ('v', 'I', 'T', 2024, 'l', 'u2')`,
  );
  await expect(write(db, "delete from Utenti where Codice = 'u2'")).rejects.toThrow('Video'.toLowerCase());
  await write(db, 'delete from Video');
  await write(db, "delete from Utenti where Codice = 'u2'");
  expect(await read(db, 'Mtb', { Nome: 'vc' })).toEqual([{ Nome: 'Lampo' }]);
  await write(
    db,
    `insert into Iscrizione select 'i', 'u1', true, 2024, ${time}, 'a', 'a', 'a', ${time}, 'a', 'a', 'a', 'a', 'a', 'a', 'a', 'a', null, null, null, 'A'`,
  );
  expect(await read(db, 'Iscrizione', { Presenza: 'vc', Pagato: 'b' })).toEqual([
    { Presenza: 'ND', Pagato: false },
  ]);
});
