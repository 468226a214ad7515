import { expect, test } from 'vitest';
import { describeClubTables, read, write } from '../../../../../test/database/club.ts';
import { databaseSession } from '../../../../../test/database/session.ts';
import { useDatabase } from '../../../../../test/setup/database.ts';
import { outcome } from '../../../../../test/setup/waiting.ts';
import { clubDatabase } from '../../../../app/schema/db-corvalle.ts';
import type { FromApp } from '../../../../shared/wire/parent-message.ts';
import { setHost } from '../../../core/host.ts';
import { App, publish } from '../../../core/namespace.ts';
import { handleMessage } from '../../../core/process/start.ts';
import { state } from '../../../core/process/state.ts';
import { Postgres } from './postgres.ts';
import './schema.ts';

const place = useDatabase();
const Club = clubDatabase(Postgres);

/** Installs the app as its parent process would have it done. */
async function install(answer?: string): Promise<FromApp> {
  delete App['DBCorvalle'];
  publish('DBCorvalle', Club);
  state.info = {};
  state.remoteDBurls = { DBCorvalle: place.url };
  return new Promise((resolve) => {
    setHost({
      mode: 'process',
      exit() {},
      install() {},
      send(message) {
        if (message.type === 'instres') resolve(message);
        if (message.type !== 'cdb') return;
        handleMessage({ type: 'cdbres', dbname: message.dbname, ...(answer ? { err: answer } : {}) });
      },
    });
    handleMessage({ type: 'inst' });
  });
}

function open(): Postgres {
  const db = new Club(databaseSession());
  db.setOptions(place.url);
  db.createDb = function* () {}; // the parent process is not asked here
  return db;
}

describeClubTables(open);

test('an installation asks the parent process for the database, and says what went wrong', async () => {
  expect(await install()).toEqual({ type: 'instres', cnt: { appinfo: {} } });
  expect(await install('no space')).toEqual({
    type: 'instres',
    cnt: { err: "Can't create/update db DBCorvalle: no space" },
  });
});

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

test('the catalogue describes tables and views', async () => {
  const db = open();
  await write(
    db,
    `create table Fatture (Numero serial primary key, Importo decimal(8,0) not null default 5, Nota varchar(20) default 'it''s', IDUtente char(24) references Utenti on delete set null);
    create view Conti as select Importo from Fatture`,
  );
  const tables = ['fatture'];
  expect(await outcome(db.importSchema({ tables, views: ['conti'] }))).toMatchObject({
    tables: [
      {
        name: 'fatture',
        fields: [
          { name: 'numero', pk: true, notNull: true, dataType: 'ai', defaultValue: null },
          {
            name: 'importo',
            pk: false,
            notNull: true,
            dataType: 'd',
            maxLen: 8,
            scale: 0,
            defaultValue: '5',
          },
          { name: 'nota', dataType: 'vc', maxLen: 20 },
          { name: 'idutente', dataType: 'c', maxLen: 24, defaultValue: null },
        ],
        fks: [{ derived: 'utenti', refs: { idutente: 'codice' }, deleteRule: 'l', updateRule: 'n' }],
      },
    ],
    views: [{ name: 'conti', fields: [{ name: 'importo', dataType: 'd' }] }],
  });
  expect(tables).toEqual([]);
  const { views } = await outcome(db.listSchema());
  expect(views).toEqual(['conti']);
});
