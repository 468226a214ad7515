import { SQLite } from '../../src/server/database/drivers/sqlite/sqlite.ts';
import { webStore } from '../../src/server/database/drivers/sqlite/web-store.ts';
import { databaseOf } from '../../src/server/database/schema/database-of.ts';
import { outcome } from '../setup/waiting.ts';
import { shelf } from '../example/schema.ts';
import { databaseSession } from './session.ts';

/** A phone's page with an app's database in its web view. */
SQLite.openInPage = webStore(() => new Worker('/sqlite-worker.js', { type: 'module' }));
const Shelf = databaseOf(shelf, SQLite);

export const page = {
  /** Starts as the app does, and gives the books that are there. */
  async start(): Promise<unknown[]> {
    const db = new Shelf(databaseSession());
    await outcome(db.updateSchema());
    return (await outcome(db.executeSQL('select Title from Books', true))).rows;
  },
  /** Adds a book inside a transaction. */
  async add(title: string, end: 'commitTransaction' | 'rollbackTransaction'): Promise<void> {
    const db = new Shelf(databaseSession());
    const select = ['Id', 'Title'].map((field) => ({ field, locVar: title }));
    await outcome(db.beginTransaction());
    await outcome(db.execute({ qry: { type: 'i', table: 'Books', select } }));
    await outcome(db[end]());
  },
  async addDatabase(name: string): Promise<void> {
    const added = await SQLite.openInPage!(name);
    await added.run('create table T (A integer)', []);
  },
};
Object.assign(globalThis, { page });
