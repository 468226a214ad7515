import { describeCutUpdates } from '../../../../../test/database/cut-updates.ts';
import { databaseSession } from '../../../../../test/database/session.ts';
import { useDatabase } from '../../../../../test/setup/database.ts';
import type { TableJson } from '../../model/schema.ts';
import { standardCatalog } from '../../schema/catalog.ts';
import { addSchemaDriver } from '../../schema/driver.ts';
import { standardDdl } from '../../schema/statements.ts';
import { ddl } from './ddl.ts';
import { Postgres } from './postgres.ts';

/** PostgreSQL as if it kept each change of the schema at once, as other databases do. */
class Keeping extends Postgres {
  static override readonly dialect = { ...Postgres.dialect, keepsSchemaChanges: true };
  override getDBClass(): typeof Keeping {
    return Keeping;
  }
}
addSchemaDriver(Keeping.dialect, {
  ddl: {
    ...ddl,
    storeSchema: (db, schema, isThere) => standardDdl.storeSchema(db, schema, isThere).slice(isThere ? 1 : 0),
  },
  catalog: {
    ...standardCatalog,
    indexes: 'select indexname as name from pg_indexes where schemaname = @1 and tablename = @2',
  },
});

const place = useDatabase();
function open(tables: TableJson[]): Keeping {
  const db = Object.assign(new Keeping(databaseSession()), { schema: { name: 'DBKept', tables } });
  db.setOptions(place.url);
  return db;
}

describeCutUpdates(open);
