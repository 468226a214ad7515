import { settled } from '../../../../shared/coroutine.ts';
import type { Database } from '../../database.ts';
import { standardCatalog, type Catalog } from '../../schema/catalog.ts';
import { addSchemaDriver } from '../../schema/driver.ts';
import '../../schema/operations.ts';
import { openPool } from './client.ts';
import { ddl } from './ddl.ts';
import { dialect } from './dialect.ts';

/** Importing this file lets SQL Server databases change and read their schemas. */

/** The database was there already. */
const exists = 1801;

/** Makes the database where it is missing; one behind a connector is never made from here. */
function* createDatabase(db: Database): Generator<unknown, void, any> {
  if (!db.remoteConnector) yield* settled(create(db));
}

async function create(db: Database): Promise<void> {
  const name = dialect.quoteName!(db.schema.name!);
  const pool = await openPool(db.options as object, { database: 'master' });
  try {
    await pool
      .request()
      .query(
        `if db_id(${dialect.textLiteral(db.schema.name!)}) is null begin CREATE DATABASE ${name} COLLATE Latin1_General_CS_AI;` +
          `ALTER DATABASE ${name} SET AUTO_SHRINK ON;ALTER DATABASE ${name} SET RECURSIVE_TRIGGERS ON;` +
          `ALTER DATABASE ${name} SET RECOVERY SIMPLE end`,
      );
  } catch (error) {
    if ((error as { number?: number }).number !== exists) throw error;
  } finally {
    await pool.close();
  }
}

const counter =
  "columnproperty(object_id(quotename(C.TABLE_SCHEMA) + '.' + quotename(C.TABLE_NAME)), C.COLUMN_NAME, 'IsIdentity')";

const catalog: Catalog = {
  ...standardCatalog,
  fields: standardCatalog.fields!.replace(
    'C.DATA_TYPE',
    `case when ${counter} = 1 then 'identity' else C.DATA_TYPE end as DATA_TYPE`,
  ),
  indexes: `select I.name from sys.indexes I
where I.object_id = object_id(quotename(@1) + '.' + quotename(@2)) and I.is_primary_key = 0 and I.name is not null`,
  /** Defaults stand in brackets, numbers in two. */
  adapt(fields) {
    for (const field of fields) {
      const value = field.defaultValue?.replace(/^\((.*)\)$/s, '$1').replace(/^\(([^()]*)\)$/, '$1');
      if (value !== undefined) field.defaultValue = /^N?'.*'$/s.test(value) ? unquoted(value) : value;
    }
  },
};
const unquoted = (literal: string): string =>
  literal.slice(literal.indexOf("'") + 1, -1).replaceAll("''", "'");

addSchemaDriver(dialect, { ddl, catalog, createDatabase });
