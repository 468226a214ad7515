import fs from 'node:fs';
import { expect, test } from 'vitest';
import { fillEmptyClub } from '../../src/app/cloud/first-club/fill.ts';
import { CVDB } from '../../src/app/documents/registry.ts';
import { outcome } from '../setup/waiting.ts';
import { databaseOf, store, useClub } from './session.ts';

/** A member leaves the club: what an administrator runs in psql. */

const club = useClub();
const app = club.open();

const run = async (sql: string): Promise<Record<string, any>[]> =>
  (await outcome(databaseOf(app).runSQL(sql, false))).rows as Record<string, any>[];

/** As psql does it with its variables. */
async function leave(member: string, staff: string): Promise<void> {
  const script = fs.readFileSync('scripts/member-leaves.sql', 'utf8');
  const values = script.replace(":'member'", `'${member}'`).replace(":'staff'", `'${staff}'`);
  const [, settings, work] = /^(set .+?)^(do .+)/ms.exec(values)!;
  for (const statement of [...settings!.trim().split('\n'), work!]) await run(statement);
}

const tables = async (): Promise<string[]> =>
  (await run(`select table_name as name from information_schema.tables where table_schema = 'public'`)).map(
    ({ name }) => name as string,
  );
const count = async (table: string, text = ''): Promise<number> =>
  (await run(`select count(*) as rows from ${table} as one where one::text like '%${text}%'`))[0]!['rows'];

test('nothing tells of a member who has left, and others miss nothing', async () => {
  const [staff, member] = await outcome(fillEmptyClub(app));
  const giulia = (await outcome(CVDB.Utente.loadByCredentials(app, staff!.email, staff!.password)))!;
  await outcome(CVDB.Accesso.creaTokenAccesso(app, giulia));
  const marco = (await outcome(CVDB.Utente.loadByKey(app, { Email: member!.email })))!;
  const [event] = await run('select Codice from Eventi');
  const [IDEvento, IDUtente, DataOra] = [event!['codice'] as string, giulia.Codice, new Date()];
  const video = await store(app, 'Video', { IDUtente, Tipo: 'A', Titolo: 'Neve', Anno: 2026, LInk: 'x' });
  await store(app, 'Votazione', { IDUtente, IDVideo: video.Codice, DataOra, Anno: 2026 });
  await store(app, 'Votazione', { IDUtente: marco.Codice, IDVideo: video.Codice, DataOra, Anno: 2026 });
  await store(app, 'Mtb', { IDUtente, Nome: 'Rossa', Foto: 'bike.jpg' });
  await store(app, 'Dispositivo', { IDUtente, TokenNotifiche: 'gcm' });
  await store(app, 'Acconto', { IDEvento, IDUtente: marco.Codice, IDAdmin: IDUtente, DataOra });
  await store(app, 'BachecaLettura', { IDUtente, IDBacheca: 'memo', DataLettura: DataOra });
  await store(app, 'NewsLettura', { IDUtente, IDNews: 'news', DataLettura: DataOra });

  const [shirt] = await run(`select Codice, Disponibilita from Merchandising where Disponibilita > 3`);
  const item = { IDMerchandising: shirt!['codice'] as string, IDUtente, DataOra };
  const collected = {
    Quantita: 1,
    Stato: 'C',
    IDUtenteConsegna: IDUtente,
    Nota: `Per ${giulia.NickName}`,
  } as const;
  await store(app, 'Prenotazione', { ...item, ...collected });

  const kept = ['Eventi', 'Giri', 'News', 'Video', 'Merchandising', 'Prenotazione', 'Acconti', 'Bacheca'];
  const before = await Promise.all(kept.map((table) => count(table)));
  await store(app, 'Bacheca', { IDUtente, IDCodice: IDEvento, Tipo: 'P', DataOra });
  await store(app, 'Prenotazione', { ...item, Quantita: 2, Stato: 'P' });
  await expect(leave(staff!.email, member!.email)).rejects.toThrow('Nobody else of the staff');
  await expect(leave('nobody@example.org', member!.email)).rejects.toThrow('Nobody has the e-mail');
  await run(`update Utenti set Ruolo = 'A' where Codice = '${marco.Codice}'`);
  await leave(staff!.email, member!.email);

  expect(await Promise.all(kept.map((table) => count(table)))).toEqual(before);
  expect(await count('Votazione')).toBe(1);
  const [left] = await run(
    `select Disponibilita from Merchandising where Codice = '${item.IDMerchandising}'`,
  );
  expect(left!['disponibilita']).toBe(shirt!['disponibilita'] + 2);
  for (const table of await tables()) {
    for (const trace of [giulia.Codice, giulia.NickName]) {
      expect([table, trace, await count(table, trace)]).toEqual([table, trace, 0]);
    }
  }
});
