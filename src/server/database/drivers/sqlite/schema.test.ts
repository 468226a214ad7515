import { expect, test, vi } from 'vitest';
import { describeClubTables } from '../../../../../test/database/club.ts';
import { describeSchemaChanges } from '../../../../../test/database/schemas.ts';
import { databaseSession } from '../../../../../test/database/session.ts';
import { useSQLite } from '../../../../../test/setup/sqlite.ts';
import { outcome } from '../../../../../test/setup/waiting.ts';
import { clubDatabase } from '../../../../app/schema/db-corvalle.ts';
import { SQLite } from './sqlite.ts';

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

describeSchemaChanges((schema) => Object.assign(new SQLite(databaseSession()), { schema }));
