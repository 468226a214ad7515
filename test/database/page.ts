import '../../src/server/database/drivers/sqlite/sqlite.ts';
import { clubDatabase } from '../../src/app/schema/db-corvalle.ts';
import { SQLite } from '../../src/server/database/drivers/sqlite/sqlite.ts';
import { webStore } from '../../src/server/database/drivers/sqlite/web-store.ts';
import { outcome } from '../setup/waiting.ts';
import { databaseSession } from './session.ts';

/** A phone's page with the club's database in its web view. */
SQLite.openInPage = webStore(() => new Worker('/sqlite-worker.js', { type: 'module' }));
const Club = clubDatabase(SQLite);

export const page = {
  /** Starts as the app does, and gives the members that are there. */
  async start(): Promise<unknown[]> {
    const db = new Club(databaseSession());
    await outcome(db.updateSchema());
    return (await outcome(db.executeSQL('select Codice, Nome from Utenti', true))).rows;
  },
  /** Adds a member inside a transaction. */
  async add(code: string, end: 'commitTransaction' | 'rollbackTransaction'): Promise<void> {
    const db = new Club(databaseSession());
    const select = ['Codice', 'Nome', 'Cognome', 'NickName', 'Email', 'Password'].map((field) => ({
      field,
      locVar: code,
    }));
    await outcome(db.beginTransaction());
    await outcome(db.execute({ qry: { type: 'i', table: 'Utenti', select } }));
    await outcome(db[end]());
  },
};
Object.assign(globalThis, { page });
