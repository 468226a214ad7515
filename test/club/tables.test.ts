import { expect, test, vi } from 'vitest';
import { clubDatabase } from '../../src/app/schema/db-corvalle.ts';
import { SQLite } from '../../src/server/database/drivers/sqlite/sqlite.ts';
import { databaseSession } from '../database/session.ts';
import { useSQLite } from '../setup/sqlite.ts';
import { outcome } from '../setup/waiting.ts';
import { describeClubTables } from './tables.ts';

useSQLite();
const Club = clubDatabase(SQLite);

describeClubTables(() => new Club(databaseSession()));
test("the class's own operations reach the session's object", async () => {
  const db = new Club(databaseSession());
  const getDefaultInstance = vi.fn(() => db);
  expect(await outcome(Club.execute({ getDefaultInstance }, 'delete from Utenti'))).toBe(1);
  expect(Club.getLastRowsAffected({ getDefaultInstance })).toBe(1);
  expect(getDefaultInstance).toHaveBeenCalledWith('DBCorvalle');
});
