import { describeClubTables } from '../../../../../test/database/club.ts';
import { describeSchemaChanges } from '../../../../../test/database/schemas.ts';
import { databaseSession } from '../../../../../test/database/session.ts';
import { useSQLite } from '../../../../../test/setup/sqlite.ts';
import { clubDatabase } from '../../../../app/schema/db-corvalle.ts';
import { SQLite } from './sqlite.ts';

useSQLite();
const Club = clubDatabase(SQLite);

describeClubTables(() => new Club(databaseSession()));
describeSchemaChanges((schema) => Object.assign(new SQLite(databaseSession()), { schema }));
