import { schema } from '../../src/app/schema/db-corvalle.ts';
import { MySQL } from '../../src/server/database/drivers/mysql/mysql.ts';
import '../../src/server/database/drivers/mysql/schema.ts';
import { databaseSession } from '../database/session.ts';
import { describeOnMySQL, useMySQL } from '../setup/mysql-database.ts';
import { describeClubTables } from './tables.ts';

describeOnMySQL("the club's tables on MariaDB", () => {
  const place = useMySQL();
  describeClubTables(() => {
    const db = Object.assign(new MySQL(databaseSession()), { schema });
    db.setOptions(place.url);
    return db;
  });
});
