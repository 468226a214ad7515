import { expect, test } from 'vitest';
import { write } from '../../../../../test/database/rows.ts';
import { databaseSession } from '../../../../../test/database/session.ts';
import { useDatabase } from '../../../../../test/setup/database.ts';
import { outcome } from '../../../../../test/setup/waiting.ts';
import type { FromApp } from '../../../../shared/wire/parent-message.ts';
import { setHost } from '../../../core/host.ts';
import { handleMessage } from '../../../core/process/start.ts';
import { state } from '../../../core/process/state.ts';
import { Postgres } from './postgres.ts';
import './schema.ts';
import '../../../../../test/example/schema.ts';

const place = useDatabase();

/** Installs the app as its parent process would have it done. */
async function install(answer?: string): Promise<FromApp> {
  state.info = {};
  state.remoteDBurls = { DBShelf: place.url };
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

test('an installation asks the parent process for the database, and says what went wrong', async () => {
  expect(await install()).toEqual({ type: 'instres', cnt: { appinfo: {} } });
  expect(await install('no space')).toEqual({
    type: 'instres',
    cnt: { err: "Can't create/update db DBShelf: no space" },
  });
});

test('the catalogue describes tables and views', async () => {
  const db = new Postgres(databaseSession());
  db.setOptions(place.url);
  await write(
    db,
    `create table Utenti (Codice char(24) primary key);
    create table Fatture (Numero serial primary key, Importo decimal(8,0) not null default 5, Nota varchar(20) default 'it''s', IDUtente char(24) references Utenti on delete set null);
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
