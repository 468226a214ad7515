import { wait } from '../../../../shared/coroutine.ts';
import { host } from '../../../core/host.ts';
import type { Database } from '../../database.ts';
import { standardCatalog, type Catalog } from '../../schema/catalog.ts';
import { addSchemaDriver } from '../../schema/driver.ts';
import '../../schema/operations.ts';
import { ddl } from './ddl.ts';
import { dialect } from './dialect.ts';
import { Postgres } from './postgres.ts';

/** Importing this file lets PostgreSQL databases change and read their schemas. */

/** A database that waits for the parent process; whoever handles "cdbres" calls it back. */
interface Created extends Database {
  createDBcallback?: (error?: unknown) => void;
}

/** The parent process makes the database where it is missing; one behind a connector is never made from here. */
function* createDatabase(db: Database): Generator<unknown, void, any> {
  if (db.remoteConnector) return;
  yield* wait<void>((resume) => {
    (db as Created).createDBcallback = (error) =>
      resume(null, typeof error === 'string' ? new Error(error) : error);
    host.send({ type: Postgres.msgTypeMap.createDB, dbname: db.schema.name! });
  });
}

const catalog: Catalog = {
  ...standardCatalog,
  /** A counter shows only in its default. */
  adapt(fields) {
    const counter = fields.find(
      ({ dataType, defaultValue }) => dataType === 'ai' || /^nextval\(/i.test(defaultValue ?? ''),
    );
    if (counter) Object.assign(counter, { dataType: 'ai', defaultValue: null });
  },
};

addSchemaDriver(dialect, { ddl, catalog, createDatabase });
